// The driver of each tour, and the pictures that its dialogs bring along.
#pragma once

void RunExampleA1();
void RunExampleA2();
void RunExampleA3();
void RunExampleA4();
void RunExampleB1();
void RunExampleB2();
void RunExampleB3();
void RunExampleC1();
void RunExampleC2();
void RunExampleC3();

void RunExampleD1();
void RunExampleD2();
void RunExampleD3();
void RunExampleE1();
void RunExampleE2();
void RunExampleE3();
void RunExampleF1();
void RunExampleF2();
void RunExampleF3();
void RunExampleF4();
void RunExampleG1();
void RunExampleG2();
void RunExampleG3();
void RunExampleG4();
void RunExampleG5();

void RegisterDragPictures();
void RegisterStatementPictures();
void RegisterTypingPictures();
