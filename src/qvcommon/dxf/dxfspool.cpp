/*
 * Collects text by place in the drawing order, moves it to a temporary file in pieces and reads it
 * back place by place. Open comes first, then every Add, then Read: the stream has one position
 * for both, so writing after reading would not match the counted offsets.
 */
#include "qvcommon/dxf/dxfspool.h"

#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <utility>

namespace qv {

DxfSpool::~DxfSpool()
{
    Drop();
}

void DxfSpool::Drop()
{
    file_.close();
    std::error_code gone;
    // The path is emptied, so a second call, such as that of the destructor, removes nothing.
    // Failures to remove are ignored.
    if (!path_.empty())
        std::filesystem::remove(std::exchange(path_, {}), gone);
}

CQvError DxfSpool::Open()
{
    Result<std::filesystem::path> path = QvGetTmpFileName(QvGetExtDBFilesDirectory(), "dxf", "txt");
    if (path.IsError())
        return path.error.SetErrFileAndLine();
    path_ = std::move(path.value);
    file_.open(path_, std::ios::binary | std::ios::in | std::ios::out | std::ios::trunc);
    return file_ ? CQvError()
                 : CQvError(CommonText(6009) + std::string(":\n") + TextFromPath(path_)).SetErrFileAndLine();
}

// Pieces are appended, so `size_` is the offset at which the next one starts.
void DxfSpool::Flush(Place& place)
{
    if (place.waiting.empty())
        return;
    file_.write(place.waiting.data(), static_cast<std::streamsize>(place.waiting.size()));
    place.pieces.push_back({size_, place.waiting.size()});
    size_ += place.waiting.size();
    waiting_ -= place.waiting.size();
    place.waiting.clear();
}

void DxfSpool::Add(const DxfDrawingOrder& order, std::string_view text)
{
    // Pieces are large enough for quick reading, and all that waits together stays small.
    constexpr std::size_t pieceSize = 1 << 18, mostWaiting = 1 << 25;
    Place& place = places_[order];
    place.waiting += text;
    waiting_ += text.size();
    handles_ += static_cast<std::uint64_t>(std::ranges::count(text, DxfHandleMark));
    if (place.waiting.size() >= pieceSize)
        Flush(place);
    // Many places can stay below the size of a piece and still add up: 168 with 200000 bytes each
    // pass this limit of 33554432.
    if (waiting_ >= mostWaiting)
        for (auto& [key, other] : places_)
            Flush(other);
}

CQvError DxfSpool::Read(const std::function<void(std::string_view)>& take)
{
    for (auto& [order, place] : places_)
        Flush(place);
    file_.flush();
    std::string text;
    for (const auto& [order, place] : places_)
        for (const Piece& piece : place.pieces) {
            text.resize(piece.length);
            file_.seekg(static_cast<std::streamoff>(piece.start));
            file_.read(text.data(), static_cast<std::streamsize>(piece.length));
            // A failed write leaves its mark on the stream, so it shows up here too.
            if (!file_)
                return CQvError(CommonText(6014)).SetErrFileAndLine();
            // The buffer is used again for the next piece, so `take` must not keep the view.
            take(text);
        }
    return file_ ? CQvError() : CQvError(CommonText(6014)).SetErrFileAndLine();
}

} // namespace qv
