// The calls that other programs look up in the library by their plain names, to stamp and to convert the pictures of
// their reports. Paths are in the letters of the system.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstdint>

class CQvImgStamp;

// Texts are drawn onto pictures by an application with a screen. A program that has none gets one that pretends, until
// it gives the token back.
CQvError IMGStartup(std::uintptr_t& token);

extern "C" {

void IMGStartup(CQvError* error, std::uintptr_t* token);
void IMGShutdown(std::uintptr_t token);
bool IMGIsImageServed(const char* path);
bool IMGConvImgFile2PNG(const char* source, const char* target);
// False after the error was shown.
bool IMGStampImgFileWithShowError(const char* source, const char* target, const CQvImgStamp* stamp);
}
