// Loading and change of scale of a register as large as the one of a real county: 900 codes in 100 tables.
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "core/register/symbolfile.h"
#include "qvcommon/files/safefile.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// Writes the text of the register, which Load reads back from disk. Tables are T100 to T199, and
// the codes run on across them, nine to a table, from 10000 to 10899. Load checks for these 900
// codes, so the two loops and that limit must change together.
std::string LargeRegister()
{
    std::string text = "[TABLICE]\nWERSJA=V.9\nSYSTEM=PLANORIS V\nKATEGORIA=EGiB,Ewidencja\n";
    // The comma fold appends the parts one by one, from left to right, so a line of the register
    // reads in the order of the arguments.
    const auto add = [&](auto... parts) { ((text += parts), ...); };
    for (int table = 0; table < 100; ++table) {
        const std::string number = std::to_string(100 + table);
        add("GRUPA=Tablica ", number, ",T", number, ",2,Tablica\nPOLE=_code,1,2,8,0,0,Kod\n");
        for (int field = 0; field < 20; ++field) {
            const std::string name = "POL" + std::to_string(field);
            // The number after the name runs on from the 1 of _code: POL0 gets 2 and POL19 gets
            // 21.
            add("POLE=", name, ",", std::to_string(field + 2), ",2,0,0,0,Pole ", name, ",0,,0,1e12,0,,\n");
            for (int value = 0; value < 10; ++value)
                add("WART=", std::to_string(value), ",Opis \"nie\" ", std::to_string(value), ",s\n");
        }
        add("NAZWA=_number\n");
        for (int code = 0; code < 9; ++code) {
            // Table 55 and code 5 give 10000 + 495 + 5 = 10500, the code that FindFieldOfCode asks
            // for.
            const std::string index = std::to_string(10000 + table * 9 + code);
            add("KOD=", index, ",KOD", index, ",\"Kod, opisany\",4,0,,255,0.25,2060,EGiB,10000,10001\n");
            for (int field = 0; field < 3; ++field)
                add("POLE=WLA", std::to_string(field), ",30,2,0,0,0,Pole wlasne\nWART=0,Nie\nWART=1,Tak\n");
            // Six blocks for each code make 5400 in all. KRESKI, ZNAK1 and ZNAK2 must exist in the
            // files that RegisterFolder writes beside the register.
            for (const char* scale : {"1", "2", "4", "8", "16", "32"})
                add("KONFIGURACJA=", scale, ",30,1\nLINIA=", scale,
                    ",23,0.18,-1,'KRESKI',0,'ZNAK1',9,0\nSYMBOL=", scale, ",1,'ZNAK2',1,1,0,0\nOPIS=", scale,
                    ",_number,Numer,2,2,0,0,1,2,1.8,8,-1,_number ' ' POL1\n");
        }
    }
    return text;
}

// A folder on disk with the register and its symbol and line files, removed together with the
// object. It must live as long as anything still loads from it.
struct RegisterFolder
{
    RegisterFolder()
    {
        // The names run from ZNAK0 to ZNAK199. Each symbol has four lines of 25 points, all at the
        // same place, so only the amount of data matters and not the look.
        std::vector<def_symbol> symbols(200);
        for (std::size_t i = 0; i < symbols.size(); ++i) {
            symbols[i].name = "ZNAK" + std::to_string(i);
            symbols[i].lines.assign(4, {{}, 0.18, QvPoints2(25, CQvPoint2{0.5, 0.5})});
        }
        const std::string symbolFile = qv::WriteSymbols(symbols, "").value;
        const auto write = [&](const char* name, std::string_view text) {
            // Stops the whole program, since times measured on a folder with a file missing would
            // mean nothing.
            if (qv::WriteWholeFile(path / name, text).IsError())
                std::abort();
        };
        write("QvOrvex.ini", LargeRegister());
        write("Lines.def", "KRESKI,2,1\n");
        // One text serves all three names, so the symbols are the same in each of them.
        for (const char* name : {"Symbols.def", "Symbols500.def", "Symbols1000.def"})
            write(name, symbolFile);
    }

    // Declared before path, because path is initialised from it. Both are ready before the body of
    // the constructor writes the files.
    QTemporaryDir folder;
    std::filesystem::path path = folder.path().toStdString();
};

std::unique_ptr<CGCodeRegister> Load(const RegisterFolder& folder)
{
    qv::SilentHost host;
    auto loaded = CGCodeRegister::Load(folder.path / "QvOrvex.ini", {}, host);
    // The count of codes is checked as well as the error, so that a register read only in part
    // cannot pass for a fast one.
    if (loaded.IsError() || loaded.value->GetCodes().size() < 900)
        std::abort();
    return std::move(loaded.value);
}

void LoadRegister(benchmark::State& state)
{
    // The files are written before the loop and stay out of the time. Each pass reads them again
    // and also destroys the register it got.
    const RegisterFolder folder;
    for (auto _ : state)
        benchmark::DoNotOptimize(Load(folder));
}
BENCHMARK(LoadRegister)->Unit(benchmark::kMillisecond);

void ChangeScale(benchmark::State& state)
{
    const RegisterFolder folder;
    const auto codes = Load(folder);
    int scale = 2;
    for (auto _ : state) {
        // Swaps 2 and 4: 6 - 2 = 4, then 6 - 4 = 2. The first pass already asks for 4, and no pass
        // repeats the scale of the one before.
        scale = 6 - scale;
        if (codes->SetMapScale(scale, 2).IsError())
            std::abort();
    }
}
BENCHMARK(ChangeScale)->Unit(benchmark::kMillisecond);

void FindFieldOfCode(benchmark::State& state)
{
    const RegisterFolder folder;
    const auto codes = Load(folder);
    // The code is looked up once, outside the loop, so only the search for the field is timed.
    // POL17 is a field of the table, not one of the WLA fields that the code adds itself.
    const CODESTC* code = codes->GetCodeByNumber(10500);
    for (auto _ : state)
        benchmark::DoNotOptimize(codes->GetCodeFieldDef("POL17", code));
}
BENCHMARK(FindFieldOfCode);

} // namespace
