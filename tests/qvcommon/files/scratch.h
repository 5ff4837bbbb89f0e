// What the file tests share: a folder that vanishes, and a disk that is full after a megabyte.
#pragma once

#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"

#include <QTemporaryDir>

#include <cstdlib>
#include <gtest/gtest.h>

inline std::string ContentOf(const std::filesystem::path& path)
{
    std::string content;
    const CQvError error = qv::ReadWholeFile(path, content);
    return error.IsError() ? "<" + error.GetMessage() + ">" : content;
}

class ScratchTest : public testing::Test
{
protected:
    std::filesystem::path Path(std::string_view name) const { return folder_ / qv::PathFromText(name); }
    void Put(std::string_view name, std::string_view content) const
    {
        ASSERT_FALSE(qv::WriteWholeFile(Path(name), content).IsError()) << name;
    }

    QTemporaryDir scratch_;
    std::filesystem::path folder_ = qv::PathFromQt(scratch_.path());
};

// Only root may mount; elsewhere these tests are skipped.
class FullDiskTest : public ScratchTest
{
protected:
    void SetUp() override
    {
        if (std::system(("mount -t tmpfs -o size=1m tmpfs " + folder_.string() + " 2>/dev/null").c_str()) != 0)
            GTEST_SKIP() << "a small disk needs the right to mount";
        mounted_ = true;
    }
    void TearDown() override
    {
        if (mounted_ && std::system(("umount " + folder_.string()).c_str()) != 0)
            ADD_FAILURE() << "the small disk stays mounted";
    }

private:
    bool mounted_ = false;
};
