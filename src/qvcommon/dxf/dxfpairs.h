// A DXF file is a sequence of pairs: a line with a group code, which tells what the next line means, and that line.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/dxf/dxfletters.h"

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

struct DxfPair
{
    int code = 0;
    std::string_view value;

    // Numbers are what stands at the beginning of the value. NotSet for what no drawing can hold.
    double Real() const;
    int Integer() const; // the nearest one that fits
    // Without regard to case.
    bool Is(int wantedCode, std::string_view text) const;
};

// The pairs of one element, which are gone through more than once.
class DxfPairs
{
public:
    void Clear();
    void Add(const DxfPair& pair);

    std::size_t Size() const { return places_.size(); }
    DxfPair operator[](std::size_t index) const
    {
        const Place& place = places_[index];
        return {place.code, std::string_view(text_).substr(place.start, place.length)};
    }

private:
    struct Place
    {
        int code;
        std::size_t start;
        std::size_t length;
    };
    std::string text_;
    std::vector<Place> places_;
};

// Reads a file from its beginning to its end, whatever its size, and keeps nothing of it.
class DxfPairReader
{
public:
    CQvError Open(const std::filesystem::path& path);

    // False at the end of the file, and where no pair follows.
    bool Next();
    // Valid until the next call of Next.
    const DxfPair& Pair() const { return pair_; }

    // What the header says of them holds from then on.
    DxfLetters& Letters() { return letters_; }
    int Percent() const;

private:
    bool NextLine(std::string_view& line);
    bool Fill();

    std::ifstream file_;
    std::uint64_t size_ = 0;
    std::uint64_t read_ = 0;
    std::string buffer_; // from the last line that was not given yet
    std::size_t position_ = 0;
    std::size_t filled_ = 0;
    std::string converted_;
    DxfPair pair_;
    DxfLetters letters_;
};

} // namespace qv
