// The texts of this room that are no messages.
#pragma once

#include "portable/runtime/resources.h"

// Numbers the string resources that the graph code shows or uses as names, to be passed to
// oLoadResString or, as int, to the sentence layout. The values are written out and have gaps, so
// a constant and the resource of its number must be changed together.
enum class GraphString {
  StandBy = 259,
  Alert = 260,
  ClickToRedraw = 261,
  ClickToAnimate = 262,
  AnimationStartsSoon = 263,
  GeneratingFrame = 264,
  LowOnMemory = 265,
  RegeneratingFrame = 266,
  SizeLabel = 267,
  ImplicitDifference = 268,

  TagSentence = 281,
  StemSentence = 282,
  LeftRightSentence = 294,
  BottomTopSentence = 295,
  WestEastSentence = 296,
  SouthNorthSentence = 297,
  HeightSentence = 298,
  AnimationSentence = 299,

  IconHelp = 381,
  KnifeHelp = 404,
  ZoomHelp = 405,
  ResolutionHelp = 406,
  DetailsHelp = 407,
  SizeHandleHelp = 408,
  OrientationHelp = 409,
  KnifeModeHelp = 410,
  BoundsHelp = 411,
  AnimationHelp = 412,
  PlotListHelp = 413,

  BuildingBlocks = 563,
  EpsFileName = 567,
  SaveEps = 569,
  VrmlFileName = 570,
  SaveVrml = 572,
  MetafileName = 573,
  SaveMetafile = 575,
  AxisRow = 576,
  ParameterRow = 577,
  ContourRow = 578,
  Real = 579,
  Imaginary = 580,
  ArbitraryVariable = 586,
};
