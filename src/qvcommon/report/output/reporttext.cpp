/*
 * Holds a long text whose beginning may lie in a temporary file and whose end is in memory.
 * MoveToFile shifts the part in memory behind what the file has; Read gives both back in order and
 * puts the text for each numbered place where it was noted. A failed write is remembered and
 * reported by each later Read.
 */
#include "qvcommon/report/output/reporttext.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"

#include <span>

namespace qv {

void ReportText::MoveToFile()
{
    if (!failure_.IsError() && !file_) {
        const auto name = QvGetExtDBFilesDirectory() / "raport-XXXXXX";
        file_ = std::make_unique<QTemporaryFile>(PathToQt(name));
        if (!file_->open())
            failure_ = FileError(3200, name, file_->errorString());
    }
    if (!failure_.IsError() &&
        (file_->write(pending_.data(), qint64(pending_.size())) != qint64(pending_.size()) || !file_->flush()))
        failure_ = FileError(3213, PathFromQt(file_->fileName()), file_->errorString());
    fileSize_ += pending_.size();
    // Emptied after a failure too, so that memory does not fill up with a text that can no longer
    // be read.
    pending_.clear();
}

CQvError ReportText::Read(const std::function<void(std::string_view)>& take,
                          const std::function<std::string(std::size_t)>& fillPlace)
{
    if (failure_.IsError())
        return CQvError(failure_).SetErrFileAndLine();
    std::uint64_t position = 0;
    // Only this view shrinks; places_ stays whole for the next reading. The places must be in
    // rising order.
    std::span<const Place> places = places_;
    const auto takeWithPlaces = [&](std::string_view piece) {
        // Positions count the text without what is filled in. With a place at 2, "abcd" is given
        // as "ab", the filling and "cd". A place at the very end of a piece waits for the next
        // one.
        while (!places.empty() && places.front().position < position + piece.size()) {
            const std::size_t before = std::size_t(places.front().position - position);
            take(piece.substr(0, before));
            take(fillPlace(places.front().number));
            piece.remove_prefix(before);
            position += before;
            places = places.subspan(1);
        }
        take(piece);
        position += piece.size();
    };
    if (file_) {
        if (!file_->seek(0))
            return FileError(3211, PathFromQt(file_->fileName()), file_->errorString());
        std::string piece(pieceSize, '\0');
        while (position < fileSize_) {
            const qint64 count = file_->read(piece.data(), qint64(piece.size()));
            // Even 0 is a failure here, since fewer bytes came than were written.
            if (count <= 0)
                return FileError(3211, PathFromQt(file_->fileName()), file_->errorString());
            takeWithPlaces(std::string_view(piece).substr(0, std::size_t(count)));
        }
    }
    takeWithPlaces(pending_);
    return {};
}

} // namespace qv
