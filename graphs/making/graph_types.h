// What a graph command asks for: a new graph of some type, or one more plot in the nearest graph.
#pragma once

enum class GraphMode {
  NewGraph = 2,
  AddLine = 3,
  AddSurface = 4,
  AddContour = 5,
  AddScatter = 6,
  AddAxes = 7,
  AddGrids = 8,
  AddField = 9,
  AddTag = 10,
  AddImplicit = 95,
};

// The bits of a type tell its properties: dimension, grid, variables, logarithmic or polar axes.
enum class GraphType {
  None = 0,
  Linear = 0x081,
  Semilog = 0x282,
  SemilogX = 0x183,
  LogLog = 0x384,
  Polar = 0x485,
  Complex = 0x0C4,
  Density = 0x015,
  Contour = 0x016,
  ZeroContour = 0x097,
  Color = 0x0D8,
  Illuminated = 0x0D9,
  Spherical = 0x45A,
  Cylindrical = 0x45B,
  Scatter = 0x0A1,
  ScatSemilog = 0x2A2,
  ScatSemilogX = 0x1A3,
  ScatLogLog = 0x3A4,
  ScatPolar = 0x4A5,
  ScatThreeD = 0x0E6,
  Parametric = 0x0B1,
  ParametricThreeD = 0x0F2,
  ParametricSurface = 0xAB2,
  Implicit = 0x0B4,
  Field = 0x09C,
  FieldThreeD = 0x072,
  NoviceGraph = 0x0B6,
};
