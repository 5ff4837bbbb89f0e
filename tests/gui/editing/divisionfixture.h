// A square parcel on the demonstration job, away from everything else, and the record that opens for its parts.
#pragma once

#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/program/tesseraapp.h"

#include <QTest>

class DivisionTest : public testing::Test
{
protected:
    DivisionTest()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(1000, 800);
        program.Frame().show();
        // A square away from everything else.
        const CODESTC& code = *program.Document().Register().GetCodeByName("GESDZI");
        MapObject square(code);
        // The first corner is repeated at the end to close the outline. In each place x is north
        // and y is east.
        for (const CQvPoint2 place : {CQvPoint2{0, 0}, {0, 40}, {40, 40}, {40, 0}, {0, 0}})
            square.EditParts().visible.push_back(
                {database().AddVertexPoint({origin.x + place.x, origin.y + place.y}).Index(), {}});
        parcel = database().AddObject(qv::Normalized(database(), square));
        // A margin of 10 m keeps the clicks on the boundary inside the view.
        program.View().ZoomToRect({origin.x - 10, origin.y - 10, origin.x + 50, origin.y + 50});
        // Messages from opening the job must not count in the tests that compare the texts.
        boxes.texts.clear();
    }

    CGDatabase& database() { return program.Database(); }
    // Metres north and east of the south-western corner. The place has to be in view, as the click
    // is sent to a screen position.
    void Click(double north, double east)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {},
                          program.View().MapToScreen({origin.x + north, origin.y + east}));
    }
    // Hidden records are passed over; null means that no part is waiting to be filled in.
    CRecordDlg* Record()
    {
        for (CRecordDlg* record : program.Frame().findChildren<CRecordDlg*>())
            if (record->isVisible())
                return record;
        return nullptr;
    }
    // Sets the number and the identifier together, so they agree: "7001/1" gives
    // "029902_2.0001.7001/1".
    void Number(CRecordDlg& record, const std::string& number)
    {
        record.Edit().Change(qv::EditedPart::Values, [&](MapObject& part) {
            SetAttrValue(database(), part, "_number", number);
            SetAttrValue(database(), part, "IDD", "029902_2.0001." + number);
        });
    }
    // Reads the code from the parcel, so its handle must still lead to an object.
    std::size_t CountParcels() { return database().GetObjectsOfCode(*database().GetLiveObject(parcel)->code).size(); }
    std::size_t CountPoints() { return database().CountObjects(OBJSEL::Points, true); }

    const CQvPoint2 origin{5701000, 6498000};
    // The settings and the boxes stay above the program, so that they are in place before it
    // starts and until it is destroyed.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    OBJHANDLE parcel;
};
