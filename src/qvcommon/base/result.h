// A value together with the outcome of making it: `auto [text, error] = ...`.
#pragma once

#include "qvcommon/base/qverror.h"

#include <utility>

namespace qv {

template <typename Value>
struct [[nodiscard]] Result
{
    Value value{};
    CQvError error;

    Result(Value made) : value(std::move(made)) {}
    Result(CQvError failure) : error(std::move(failure)) {}
    Result(Value made, CQvError warning) : value(std::move(made)), error(std::move(warning)) {}

    bool IsError() const { return error.IsError(); }
};

} // namespace qv
