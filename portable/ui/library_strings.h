// The texts of the library that are no messages.
#pragma once

enum class LibraryString : int {
  AboutProduct = 1,
  InformationCaption = 2,
  SaveFileQuestion = 3,
  UpdateContainerQuestion = 4,
  ErrorCaption = 5,
  UnknownContainer = 6,
  NotebookFiles = 10,
  EpsFiles = 14,
  Metafiles = 15,
  AllFiles = 16,
  EnhancedMetafiles = 19,
  PngFiles = 20,
  MathMlFiles = 21,
  MathSpeakFiles = 22,
  TextFiles = 23,
  BitmapFiles = 24,
  CatalogFiles = 25,
  ChooseColour = 269,
  LanguageCode = 554,
};
