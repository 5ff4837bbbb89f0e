#pragma once

#include "qvcommon/report/descriptionprogram.h"

class CQvDescriptionFormat::Parser
{
public:
    Parser(std::string_view format, Program& program) : text_(format), program_(program) {}

    void Run();

private:
    struct State; // of the item that is read
    class Nesting;

    bool AtEnd() const { return position_ >= text_.size(); }
    bool Fail(CQvError error);
    bool FailFormat();

    // Each gives false after a mistake. A list of items ends before one of the characters `ends`.
    bool ReadItems(std::string_view ends, qv::DescriptionItems& items);
    bool ReadPart(State& state, std::string_view ends);
    bool ReadName(State& state, std::string_view ends);
    bool ReadLiteral(State& state);
    bool ReadGroup(State& state);
    bool ReadNumberForm(State& state);
    bool ReadComparison(State& state);
    bool ReadCondition(State& state);
    bool ReadOperator(State& state);
    bool AddValue(State& state, qv::DescriptionOperand operand);
    std::optional<std::string> TakeLiteral();

    std::string_view text_;
    std::size_t position_ = 0;
    int depth_ = 0;
    int literals_ = 0;
    Program& program_;
};
