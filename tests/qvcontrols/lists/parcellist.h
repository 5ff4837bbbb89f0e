// A list of parcels for the tests, written as a dialog would write its own.
#pragma once

#include "qvcommon/text/codepage.h"
#include "qvcontrols/lists/qvlistctrlex.h"

struct Parcel
{
    std::string number;
    std::string precinct;
    std::string area; // in hectares
    bool checked = false;
};

// The rows are in no order, and 12/3 and 12/10 change places between comparing by letters and by
// numbers. Precincts repeat, and one area is empty.
inline std::vector<Parcel> SomeParcels()
{
    return {{"12/3", "Żółwin"_pl, "0.5432"},
            {"2", "Łęgi"_pl, "12.1000"},
            {"12/10", "Łęgi"_pl, "1.0000"},
            {"100", "Żółwin"_pl, ""},
            {"7", "Brwinów"_pl, "0.0301"}};
}

// Reads parcels anew for each cell, so a test may change a text there directly; the number of rows
// is told to the list only in the constructor.
class ParcelList : public CQvListCtrlEx
{
public:
    explicit ParcelList(std::vector<Parcel> data = SomeParcels(), QWidget* parent = nullptr)
        : CQvListCtrlEx(parent), parcels(std::move(data))
    {
        InsertColumn({.title = QStringLiteral("Numer działki"), .width = 110});
        InsertColumn({.title = QStringLiteral("Obręb"), .width = 120});
        InsertColumn({.title = QStringLiteral("Pow. [ha]"), .width = 80, .sortAs = SortAs::Value, .right = true});
        UpdateVirtualSize(int(parcels.size()));
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const Parcel& parcel = parcels[std::size_t(dataRow)];
        return {column == 0 ? parcel.number : column == 1 ? parcel.precinct : parcel.area};
    }
    bool GetCheckInfo(int dataRow) override { return parcels[std::size_t(dataRow)].checked; }

    // As the user sees it.
    std::vector<std::string> Column(int column)
    {
        std::vector<std::string> texts;
        for (int row = 0; row < GetRowCount(); ++row)
            texts.push_back(GetDisplayInfo(GetIndex(row), column).text);
        return texts;
    }

    std::vector<Parcel> parcels;

protected:
    // The row is a place in the view, and GetIndex turns it into the index of the parcel, which
    // differs once the list is sorted. Ticks outside column 0 change nothing.
    void OnChangeCheckState(int row, int column) override
    {
        if (column == 0)
            parcels[std::size_t(GetIndex(row))].checked ^= true;
    }
};
