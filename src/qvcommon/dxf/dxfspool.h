// Holds the elements of a drawing on the disk until all that they refer to is known, and gives them back in the order
// of drawing.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/dxf/dxfwriting.h"

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class DxfSpool
{
public:
    DxfSpool() = default;
    ~DxfSpool();
    DxfSpool(const DxfSpool&) = delete;
    DxfSpool& operator=(const DxfSpool&) = delete;

    CQvError Open();
    // Within one place of the order elements stay as they came.
    void Add(const DxfDrawingOrder& order, std::string_view text);
    // Failures of writing are reported here.
    CQvError Read(const std::function<void(std::string_view)>& take);
    // Of all elements and their parts.
    std::uint64_t CountHandles() const { return handles_; }
    // Gives the disk back what nobody reads any more. Takes long after a large drawing.
    void Drop();

private:
    struct Piece
    {
        std::uint64_t start;
        std::size_t length;
    };
    struct Place
    {
        std::string waiting;
        std::vector<Piece> pieces;
    };

    void Flush(Place& place);

    std::filesystem::path path_;
    std::fstream file_;
    std::map<DxfDrawingOrder, Place> places_;
    std::size_t waiting_ = 0;
    std::uint64_t size_ = 0;
    std::uint64_t handles_ = 0;
};

} // namespace qv
