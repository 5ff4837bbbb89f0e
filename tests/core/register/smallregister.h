// Loads a register that a test wrote on the spot, with the symbols and lines of the demonstration set.
#pragma once

#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

inline std::unique_ptr<CGCodeRegister> LoadSmallRegister(std::string_view text)
{
    QTemporaryDir folder;
    const std::filesystem::path path = std::filesystem::path(folder.path().toStdString()) / "QvOrvex.ini";
    for (const char* file : {"Symbols.def", "Lines.def"})
        std::filesystem::copy(qv::DataFolder() / "System_cfg/Demo" / file, path.parent_path());
    EXPECT_FALSE(qv::WriteWholeFile(path, text).IsError());
    qv::SilentHost host;
    auto loaded = CGCodeRegister::Load(path, {}, host);
    EXPECT_FALSE(loaded.IsError()) << loaded.error.GetMessageExt();
    return std::move(loaded.value);
}
