// A database on the demonstration code set, with objects written as text.
#pragma once

#include "core/attributes/attributes.h"
#include "core/database/gdatabase.h"
#include "core/operationhost.h"
#include "core/presentation/mapcontent.h"
#include "core/presentation/objectdrawing.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <QTemporaryDir>

#include <array>
#include <gtest/gtest.h>
#include <sstream>

// Every letter is as wide.
class EvenLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        // Counts bytes and asks no font, so results are the same on every machine: 5 bytes at
        // height 2 are 0.6 * 2 * 5 = 6 wide.
        return 0.6 * height * static_cast<double>(text.size());
    }
};

// Gives each test a fresh register and database at scale 2. Objects are made from a code name, a
// shape as text and field values; Make leaves the object outside the database, Add enters it and
// returns its handle.
class PresentationTest : public testing::Test
{
public:
    // Without a text of its own the register is that of the demonstration set.
    explicit PresentationTest(std::string_view registerText = {}) : codes(LoadRegister(registerText)), database(*codes)
    {
        SetScale(2);
    }

    // The scale is kept in two places, the register and the job of the database, and both must be
    // told. The job is fetched, changed and set back as a whole, so its other settings stay.
    void SetScale(int scaleBit)
    {
        EXPECT_FALSE(codes->SetMapScale(scaleBit, 1.8).IsError());
        JobData job = database.GetJob();
        job.mapScale = scaleBit;
        database.SetJob(std::move(job));
    }

    // "north,east" for each vertex, behind it the marks: * gap, ( arc, + contour, - hole, a first edge, b second edge.
    std::vector<VERTSTC> Vertices(const std::string& text)
    {
        static constexpr std::array<std::pair<char, VertexFlag>, 6> marks = {{{'*', VertexFlag::Gap},
                                                                              {'(', VertexFlag::ArcStart},
                                                                              {'+', VertexFlag::OuterContour},
                                                                              {'-', VertexFlag::Hole},
                                                                              {'a', VertexFlag::FirstEdge},
                                                                              {'b', VertexFlag::SecondEdge}}};
        std::vector<VERTSTC> vertices;
        std::istringstream words(text);
        for (std::string word; words >> word;) {
            CQvPoint2 place;
            char comma = 0;
            std::istringstream numbers(word);
            // North comes first and goes to x, east goes to y.
            numbers >> place.x >> comma >> place.y;
            // The point is entered in the database at once, even when the object itself is never
            // added.
            vertices.push_back({database.AddVertexPoint(place).Index(), {}});
            // Whatever follows the second number is read as marks, in any order and number:
            // "0,0+a" leaves "+a" and sets both OuterContour and FirstEdge. A word without marks
            // leaves an empty text and no flags.
            const std::string rest(std::istreambuf_iterator<char>(numbers), {});
            for (const auto& [mark, flag] : marks)
                if (rest.find(mark) != rest.npos)
                    vertices.back().flags |= flag;
        }
        return vertices;
    }

    using Values = std::vector<std::pair<std::string, std::string>>;
    // The part before a bar becomes the visible vertices, the part behind it the primary ones. A
    // point object has no vertex list here and takes its position from the first vertex, so its
    // shape must not be empty.
    MapObject Make(std::string_view code, const std::string& shape, const Values& values = {})
    {
        const CODESTC* found = codes->GetCodeByName(code);
        EXPECT_TRUE(found) << code;
        MapObject object(*found);
        // Without a bar find gives npos, which min brings down to the size of the text. The whole
        // text is then the visible part and the primary part is skipped.
        const std::size_t bar = std::min(shape.find('|'), shape.size());
        const std::vector<VERTSTC> vertices = Vertices(shape.substr(0, bar));
        if (object.Kind() == ObjectKind::Point)
            object.position = database.GetVertexPoint(vertices.at(0))->position;
        else
            object.EditParts().visible = vertices;
        if (bar < shape.size())
            object.EditParts().primary = Vertices(shape.substr(bar + 1));
        // Values are set one by one in the order given, after the shape is in place. Results other
        // than Refused are accepted.
        for (const auto& [field, value] : values)
            EXPECT_NE(SetAttrValue(database, object, field, value), SetResult::Refused) << code << " " << field;
        return object;
    }
    OBJHANDLE Add(std::string_view code, const std::string& shape, const Values& values = {})
    {
        return database.AddObject(Make(code, shape, values));
    }
    // The handle must belong to an object in the database, as the result is dereferenced
    // unchecked.
    const MapObject& Get(OBJHANDLE handle) const { return *database.GetObjectByHandle(handle); }

    // Works for an object that was only made, too. Each call starts with new SymbolCopies, so
    // nothing is carried over from an earlier drawing.
    qv::DisplayList Draw(const MapObject& object) const
    {
        return qv::DrawObject(database, object, qv::BuildPresentation(database, object), options, *measure,
                              std::make_shared<qv::SymbolCopies>());
    }

private:
    // Runs while the members are being initialised, before codes and database exist, so folder_ is
    // the one member it may use.
    std::unique_ptr<CGCodeRegister> LoadRegister(std::string_view text) const
    {
        std::filesystem::path folder = qv::DataFolder() / "System_cfg/Demo";
        if (!text.empty()) {
            const std::filesystem::path own = std::filesystem::path(folder_.path().toStdString()) / "codes";
            // Copies the files lying directly in the demonstration folder, not its subfolders. The
            // register text is then written over the copy, so the demonstration set itself stays
            // untouched and its other files remain beside the new text.
            std::filesystem::copy(folder, own);
            EXPECT_FALSE(qv::WriteWholeFile(own / "QvOrvex.ini", text).IsError());
            folder = own;
        }
        qv::SilentHost host;
        auto loaded = CGCodeRegister::Load(folder / "QvOrvex.ini", {}, host);
        EXPECT_FALSE(loaded.IsError()) << loaded.error.GetMessageExt();
        return std::move(loaded.value);
    }

    // Has to be declared before codes, whose initialiser already writes into this folder.
    QTemporaryDir folder_; // of a register of its own

protected:
    std::unique_ptr<CGCodeRegister> codes;
    // Declared after codes, because it is built on the register and must be destroyed before it.
    CGDatabase database;
    qv::MapOptions options;
    std::shared_ptr<const qv::TextMeasure> measure = std::make_shared<EvenLetters>();
};
