// A block of bytes compressed to a zlib stream, and back.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <string>
#include <string_view>

class CQvZipBuffer
{
public:
    // What a stream may grow to unless the caller says otherwise; a few bytes can stand for gigabytes.
    static constexpr std::size_t SizeLimit = std::size_t(1) << 30;

    CQvError Compress(std::string_view data);
    // After a failure the result holds what came out until then.
    CQvError Decompress(std::string_view data, std::size_t sizeLimit = SizeLimit);

    const std::string& GetResultBuff() const { return result_; }
    std::size_t GetResultSize() const { return result_.size(); }

private:
    std::string result_;
};
