// Large exchange and INI files. The sums stand beside what zlib alone needs for the same bytes, MD5 beside md5sum.

#include "qvcommon/files/crc32.h"
#include "qvcommon/files/fileblocks.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvinifilebuff.h"
#include "qvcommon/files/qvmd5.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <zlib.h>

namespace {

// Times checksums and the reading of INI text on two large files of generated lines. The files are
// made in a temporary folder when a benchmark first asks for them, before its timed loop, and are
// then shared by the later ones. The exchange file is written through ChecksummedFile, so that
// there is a sum to check; the INI file is written plain. The writing benchmark replaces the
// shared exchange file with the same text, so the order of the benchmarks does not change their
// input.
constexpr std::size_t exchangeSize = std::size_t(200) << 20;
// The shift turns mebibytes into bytes: 100 << 20 is 104,857,600.
constexpr std::size_t iniSize = std::size_t(100) << 20;

std::string Lines(std::size_t size)
{
    std::string text;
    // The loop stops after passing the size, so the text runs over by part of one round. With
    // numbers of seven digits a round adds at most 18 + 39 = 57 characters, which the spare 100
    // hold without a new allocation.
    text.reserve(size + 100);
    for (std::size_t i = 0; text.size() < size; ++i) {
        // True for 0 as well, so no key stands before the first section. Section 40 holds Key40 to
        // Key59.
        if (i % 20 == 0)
            text.append("[Section ").append(std::to_string(i)).append("]\n");
        text.append("Key").append(std::to_string(i)).append("=5432101.25 6543210.75 value\n");
    }
    return text;
}

class Files
{
public:
    Files()
    {
        qv::ChecksummedFile exchange(Exchange());
        // Without its input no benchmark here means anything, so a failure ends the program.
        if (exchange.Open().IsError())
            std::abort();
        exchange.Write(Lines(exchangeSize));
        if (exchange.Commit().IsError() || qv::WriteWholeFile(Ini(), Lines(iniSize)).IsError())
            std::abort();
    }
    std::filesystem::path Exchange() const { return qv::PathFromQt(folder_.filePath("exchange.txt")); }
    std::filesystem::path Ini() const { return qv::PathFromQt(folder_.filePath("large.ini")); }

private:
    QTemporaryDir folder_;
};

const Files& TheFiles()
{
    static const Files files;
    return files;
}

void Crc32OfZlib(benchmark::State& state)
{
    const auto file = TheFiles().Exchange();
    for (auto _ : state) {
        // Zlib starts a CRC-32 from 0; the sum is carried from block to block, so the result does
        // not depend on where the blocks are cut.
        uLong sum = 0;
        const CQvError error = qv::ReadInBlocks(file, [&](std::string_view block) {
            sum = crc32_z(sum, reinterpret_cast<const Bytef*>(block.data()), block.size());
        });
        benchmark::DoNotOptimize(sum);
    }
}

void ChecksumLine(benchmark::State& state)
{
    const auto file = TheFiles().Exchange();
    for (auto _ : state)
        if (qv::CheckFileChecksum(file) != qv::ChecksumState::Match)
            state.SkipWithError("the sum does not match");
}

void WriteWithChecksum(benchmark::State& state)
{
    const std::string text = Lines(exchangeSize);
    const auto path = TheFiles().Exchange();
    for (auto _ : state) {
        qv::ChecksummedFile file(path);
        if (file.Open().IsError())
            state.SkipWithError("not opened");
        file.Write(text);
        if (file.Commit().IsError())
            state.SkipWithError("not written");
    }
}

void Md5sum(benchmark::State& state)
{
    // The measured time includes starting a shell and the md5sum process.
    const std::string command = "md5sum " + TheFiles().Exchange().string() + " >/dev/null";
    for (auto _ : state)
        if (std::system(command.c_str()) != 0)
            state.SkipWithError("no md5sum");
}

void Md5File(benchmark::State& state)
{
    const auto path = TheFiles().Exchange();
    for (auto _ : state)
        if (CQvMD5::MD5File(path).empty())
            state.SkipWithError("not read");
}

void ReadIni(benchmark::State& state)
{
    const auto path = TheFiles().Ini();
    for (auto _ : state) {
        CQvIniFileBuff file(path);
        std::size_t length = 0;
        if (!file.LoadIniFile())
            state.SkipWithError("not read");
        // Sections are the outer steps and keys the inner ones. Adding up the lengths makes the
        // loop fetch every key and value.
        while (file.StepIniBuffSections())
            while (file.StepIniBuffKeyVal())
                length += file.GetKey().size() + file.GetValue().size();
        benchmark::DoNotOptimize(length);
    }
}

} // namespace

BENCHMARK(Crc32OfZlib)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ChecksumLine)->Unit(benchmark::kMillisecond)->UseRealTime();
// The work is done in a child process, whose processor time is not counted for this one, so real
// time is needed.
BENCHMARK(Md5sum)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Md5File)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ReadIni)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(WriteWithChecksum)->Unit(benchmark::kMillisecond)->UseRealTime();
