// The driver of each tour, and the pictures that its dialogs bring along.
#pragma once

void RunExampleA1();

void RegisterTypingPictures();
