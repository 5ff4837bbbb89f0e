// Pictures by handle, for programs that know the library by these names. Null is no picture: all its numbers are 0, and
// nothing happens to it.
#pragma once

#include "qvimage/codecs/imagefiles.h"

#include <cstdint>
#include <filesystem>

using IMGHandle = qv::RasterImage*;

// Frees the old picture in any case. The new one keeps what is transparent.
bool IMGLoadImage(IMGHandle& image, const std::filesystem::path& path);
CQvError IMGSaveImage(const std::filesystem::path& path, IMGFileType type, IMGHandle image);
void IMGFreeImage(IMGHandle& image);

IMGHandle IMGClone(IMGHandle image);
// Null, too, when the rectangle leaves the picture.
IMGHandle IMGCloneR(IMGHandle image, int x, int y, int width, int height);
// Size, depth and pixels; palettes do not count.
bool IMGCompareImageData(IMGHandle one, IMGHandle other);

int IMGGetWidth(IMGHandle image);
int IMGGetHeight(IMGHandle image);
int IMGGetBitsPerPixel(IMGHandle image);
bool IMGIsMonochrome(IMGHandle image);
// In dots per inch.
double IMGGetHResolution(IMGHandle image);
double IMGGetVResolution(IMGHandle image);
void IMGSetResolution(IMGHandle image, double horizontal, double vertical);
// False when the file did not tell it, as only TIFF files do.
bool IMGGetPhotometricInterpPropertyTag(IMGHandle image, bool& isBlackZero);

struct IMGLockedBits
{
    int width = 0;
    int height = 0;
    int stride = 0; // bytes from row to row
    int depth = 0;
    std::uint8_t* rows = nullptr; // the northern one first
};

// All pixels at once, for reading and writing. The record must be null or come from here.
bool IMGLockBits(IMGHandle image, IMGLockedBits*& bits);
bool IMGUnlockBits(IMGHandle image, IMGLockedBits*& bits);
// A single bit is 0 or 1; 2 and 4 bits stand in the highest ones of a byte; colours begin with blue in the lowest byte.
// Of 24 and 48 bits only their own bytes are given.
bool IMGGetPixelOfImage(const IMGLockedBits* bits, int row, int column, std::uint64_t& value);
void IMGSetPixelOfImage(const IMGLockedBits* bits, int row, int column, std::uint64_t value);
