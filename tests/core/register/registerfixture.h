// Register files for tests: the demonstration set, and small ones written on the spot.
#pragma once

#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/files/paths.h"

#include <cstdlib>
#include <gtest/gtest.h>

// Counts what a user would be shown.
class LoudHost : public qv::SilentHost
{
public:
    qv::Answer answer = qv::Answer::Yes;
    int messages = 0;

    qv::Answer Ask(std::string_view, qv::Choices, qv::Answer) override
    {
        ++messages;
        return answer;
    }
    void ShowMessage(const CQvError&) override { ++messages; }
};

inline std::filesystem::path DemonstrationRegister()
{
    return qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini";
}
