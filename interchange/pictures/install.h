// Gives the rooms below their pictures.
#pragma once

void InstallPictures();
