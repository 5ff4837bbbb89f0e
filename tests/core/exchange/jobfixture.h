// A small job on the demonstration code set, with something of everything that a file can hold.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/tokenizer.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

// Stops at the given report of progress; answers every question with yes.
class ImpatientHost : public qv::SilentHost
{
public:
    explicit ImpatientHost(int reports) : reportsLeft(reports) {}
    // Counts down before comparing: with 3 it answers true, true and then false. Both 0 and 1
    // therefore stop the work at the first report.
    bool Progress(double) override { return --reportsLeft > 0; }
    qv::Answer Ask(std::string_view, qv::Choices, qv::Answer) override { return qv::Answer::Yes; }
    void Log(std::string_view line) override { log += std::string(line) + '\n'; }
    void ShowMessage(const CQvError& message) override { closing = message; }

    int reportsLeft;
    std::string log;
    CQvError closing; // the last message
};

class JobTest : public testing::Test
{
protected:
    // The members are built in the order of their declaration, which this list relies on: the
    // folder needs the temporary directory, LoadRegister needs the host, and the database needs
    // the codes.
    JobTest() : folder(std::filesystem::path(temporary.path().toStdString())), codes(LoadRegister()), database(*codes)
    {
        JobData job;
        job.ucs = *GetAllowedUcs("2000_18", office);
        job.mapScale = 2;
        job.jobIdentifier = "KRG.4021.17.2026";
        job.lastUpdate = CQvDateTime("2026-11-05 10:30:00");
        job.optionLines = {"Skala=NMW500"};
        job.addresses = {{"Wzorcowo", "", {"Lipowa", "Polna"}}};
        database.SetJob(job);
    }

    OBJHANDLE AddCorner(double x, double y) { return database.AddVertexPoint({x, y}); }

    // Corners are stored by index, so the handles must come from this fixture's database. The
    // outline is not closed here; a caller who wants that repeats the first corner.
    MapObject Shape(const char* code, std::initializer_list<OBJHANDLE> corners) const
    {
        MapObject object(*codes->GetCodeByName(code));
        for (const OBJHANDLE corner : corners)
            object.EditParts().visible.push_back({corner.Index(), {}});
        return object;
    }

    // An unknown field fails the test and leaves only this method, with the object unchanged. The
    // ASSERT needs a method that returns nothing.
    void Set(MapObject& object, const char* field, std::string_view value, std::string_view description = {}) const
    {
        const FIELDDEFSTC* definition = codes->GetCodeFieldDef(field, object.code);
        ASSERT_NE(definition, nullptr) << field;
        SetEntry(object.EditParts().attributes, *definition, database.Texts().Add(value), 0,
                 database.Texts().Add(description));
    }

    qv::OpenedJob Open(const std::filesystem::path& path)
    {
        return qv::OpenJobFile(
            path, {}, [](const qv::CodeSetWish& wish) { return wish; }, host);
    }

    // Opening a small job takes as long as its register does. Who opens hundreds puts one beside them that has only the
    // tables of these codes.
    void PutSmallRegister(std::initializer_list<std::string_view> codeNames) const
    {
        std::string text, table, small;
        EXPECT_FALSE(qv::ReadWholeFile(codes->GetRegisterFile(), text).IsError());
        // True from the start, so the lines before the first heading are kept whatever codes are
        // asked for.
        bool isNeeded = true;
        qv::LineReader reader(text);
        for (std::string_view line; reader.Next(line);) {
            if (line.starts_with("GRUPA=") || line.starts_with("KATEGORIA=") || line.starts_with("RELACJA=")) {
                // A heading ends the table before it, and only now is it known whether one of its
                // codes was wanted. The flag then starts again: a GRUPA has to earn its place by a
                // code, while the other two kinds are always kept.
                small += isNeeded ? table : std::string();
                table.clear();
                isNeeded = !line.starts_with("GRUPA=");
            }
            table.append(line).append("\n");
            isNeeded = isNeeded || (line.starts_with("KOD=") && std::ranges::any_of(codeNames, [&](auto name) {
                                        return GetNumWord(line, 2, ',') == name;
                                    }));
        }
        // No heading follows the last table, so it is added here.
        small += isNeeded ? table : std::string();
        // Copies the files beside the register but no subfolders, and fails if one is already
        // there. So it must come before the small register is written over its copy, and can be
        // called once in a test.
        std::filesystem::copy(codes->GetRegisterFile().parent_path(), folder);
        EXPECT_FALSE(qv::WriteWholeFile(folder / "QvOrvex.ini", small).IsError());
    }

    static constexpr int office = 4;
    // Declared first and so destroyed last, after the database and the register are gone.
    QTemporaryDir temporary;
    std::filesystem::path folder;
    qv::SilentHost host;
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;

private:
    std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        auto loaded = CGCodeRegister::Load(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", {office, {}, {}}, host);
        EXPECT_FALSE(loaded.IsError()) << loaded.error.GetMessageExt();
        // The same scale number as mapScale in the job above; the two have to agree.
        EXPECT_FALSE(loaded.value->SetMapScale(2, 1.8).IsError());
        return std::move(loaded.value);
    }
};
