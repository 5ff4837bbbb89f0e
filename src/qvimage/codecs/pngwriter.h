// Writes a PNG file row by row. A sheet of the map at the resolution of paper takes gigabytes, and this way it is never
// in memory as a whole.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>

namespace qv {

class PngWriter
{
public:
    PngWriter(std::filesystem::path file, int width, int height, int dotsInMetre);
    ~PngWriter();
    PngWriter(const PngWriter&) = delete;
    PngWriter& operator=(const PngWriter&) = delete;

    CQvError Open();
    // From the top; red, green and blue of each dot. Failures are told by Commit.
    void AddRow(std::span<const std::uint8_t> colours);
    // Without it the file stays as it was.
    CQvError Commit();

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace qv
