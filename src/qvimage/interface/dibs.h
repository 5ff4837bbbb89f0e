// Pictures as blocks of memory, for programs that know the library by these names: a header, the colours and the rows,
// the southern one first. Rows are counted as they lie.
#pragma once

#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/packeddib.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>

// Frees the old block in any case; `rowsOffset` leads to the rows of the new one. What is transparent stays so, in 32
// bits. With `onlyIndexed` a picture that has neither 1 nor 8 bits is refused.
CQvError IMGLoad2DIB(qv::DibHeader*& dib, std::size_t& rowsOffset, const std::filesystem::path& path,
                     bool onlyIndexed = false);
// The colours stand behind the header, the rows anywhere.
CQvError IMGSaveDIB(const std::filesystem::path& path, IMGFileType type, const qv::DibHeader* dib,
                    const std::uint8_t* rows);
void IMGFreeDIB(qv::DibHeader*& dib);

// In the form that IMGGetPixelOfImage has; 0 for what is not there.
std::uint64_t IMGGetPixelOfDIB(const qv::DibHeader* dib, std::uint8_t* rows, int row, int column);
// Gives the former value.
std::uint64_t IMGSetPixelOfDIB(const qv::DibHeader* dib, std::uint8_t* rows, int row, int column,
                               const std::uint64_t* value);

// These two need an application with a screen.
bool IMGCopyDIBToClipboard(const qv::DibHeader* dib);
// What the window shows, by its number in the window system. Always 0.
int IMGCopyWndToClipboard(std::uintptr_t window);
