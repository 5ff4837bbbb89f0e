// A short text that is drawn onto the pictures of a report, with its font and place. Offices keep it in an INI file,
// with places for the data of the job.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/base/qvscale.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class CQvIniFileBuff;

// What a stamp may ask of the job.
class KeyValue4Stamp
{
public:
    struct AdminUnits
    {
        std::string voivodeship;
        std::string county;
        std::vector<std::string> communes;
        std::vector<std::string> precincts;
    };

    virtual ~KeyValue4Stamp() = default;
    virtual CQvError GetAdminUnits(AdminUnits& units) const = 0;
    virtual CQvBaseScale::QvScales GetScale() const = 0;
    virtual std::string GetAssortment() const = 0;
    virtual std::string GetOrderNumber() const = 0;
    virtual std::string GetKergNumber() const = 0;
    virtual std::vector<std::string> GetSheets() const = 0;
};

class CQvImgStamp
{
public:
    std::string text;
    std::string fontName = "Arial";
    int fontHeight = 10;              // points
    std::string textJustification;    // this and the last three are kept for files only
    std::string justification = "LT"; // corner or middle of a side: LT, CT, RT, LB, CB, RB
    int textOffsetX = 0;
    int textOffsetY = 0;
    int flags = 0;

    // `jobNumber` comes before that of `values`. What is not known leaves three blanks.
    CQvError Initialize(CQvIniFileBuff& file, std::string_view section, std::string_view jobNumber = {},
                        const KeyValue4Stamp* values = nullptr);
    CQvError Initialize(const std::filesystem::path& file, std::string_view section, std::string_view jobNumber = {},
                        const KeyValue4Stamp* values = nullptr);

private:
    CQvError InitializeText(std::string filled, std::string_view jobNumber, const KeyValue4Stamp* values);
};
