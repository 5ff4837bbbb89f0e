// The text of a report while it is made: short ones stay in memory, long ones go on in a temporary file.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QTemporaryFile>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class ReportText
{
public:
    void Append(std::string_view text)
    {
        pending_ += text;
        if (pending_.size() >= pieceSize)
            MoveToFile();
    }
    template <typename... Texts>
    void Append(std::string_view first, const Texts&... others)
    {
        Append(first);
        (Append(others), ...);
    }
    // Something that is known only when the report is written belongs here.
    void AppendPlace(std::size_t number) { places_.push_back({fileSize_ + pending_.size(), number}); }

    // Gives the whole text in pieces, with the places filled.
    CQvError Read(const std::function<void(std::string_view)>& take,
                  const std::function<std::string(std::size_t number)>& fillPlace = {});

private:
    static constexpr std::size_t pieceSize = std::size_t(1) << 18;

    struct Place
    {
        std::uint64_t position;
        std::size_t number;
    };

    void MoveToFile();

    std::string pending_;
    std::unique_ptr<QTemporaryFile> file_;
    std::uint64_t fileSize_ = 0;
    std::vector<Place> places_;
    CQvError failure_; // the first one of writing
};

} // namespace qv
