// Which attributes the user wants to see in the record of an object, and which of them the next new object takes over.
// The register proposes both for every field; the user's own choices lie in an INI file, by table and field.
#pragma once

#include "core/register/codes.h"
#include "qvcommon/base/result.h"
#include "qvcommon/files/qvinifilesection.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class CGCodeRegister;

// Identity, state and dates of an object: nobody types them or chooses whether they are shown.
bool IsKeptByProgram(std::string_view field);

// One line of the configuration: fields of one group of codes that bear the same label.
struct AttributeDisplay
{
    enum State : int
    {
        No = 0,
        Yes = 1,
        Differs = 4, // among the fields
        Locked = 8   // added to one of the others: the choice makes no sense here
    };

    std::string name;
    int visible = No;
    int notCleared = No;
    int order = 0;
    std::vector<std::string> fields;
};

// Where the window of the configuration has its rows from, and what becomes of them.
class IQvAttributeConfig
{
public:
    virtual ~IQvAttributeConfig() = default;
    virtual qv::Result<std::vector<AttributeDisplay>> GetDefaultDisplayData(std::string_view table) = 0;
    virtual CQvError SaveDisplayData(std::string_view table, const std::vector<AttributeDisplay>& rows) = 0;
    virtual CQvError ResetDisplayData(std::string_view table) = 0;
};

class CAttributeConfigInterface final : public IQvAttributeConfig
{
public:
    explicit CAttributeConfigInterface(const CGCodeRegister& codes, const std::filesystem::path& file = UsualFile());
    static std::filesystem::path UsualFile();

    // The flags of the register with the user's choices in NotOffered and KeptOnClearing.
    FieldFlags EffectiveFlags(const TABLESTC& table, const FIELDDEFSTC& field) const;
    // Fields whose values go from one new object of the code to the next, also after a restart.
    std::vector<std::string> GetKeptFields(const CODESTC& code) const;

    // As the user has them now.
    std::vector<AttributeDisplay> GetDisplayData(std::string_view table) const;
    qv::Result<std::vector<AttributeDisplay>> GetDefaultDisplayData(std::string_view table) override;
    // A state that differs among the fields leaves each of them as it was.
    CQvError SaveDisplayData(std::string_view table, const std::vector<AttributeDisplay>& rows) override;
    CQvError ResetDisplayData(std::string_view table) override;

private:
    struct Choice
    {
        int notCleared = AttributeDisplay::Differs; // only Yes and No are choices
        int visible = AttributeDisplay::Differs;
    };

    CQvError Load();
    Choice ChoiceFor(std::string_view table, std::string_view field) const;
    template <typename FlagsOf>
    std::vector<AttributeDisplay> MakeRows(std::string_view table, FlagsOf flagsOf) const;

    const CGCodeRegister& codes_;
    CQvIniFileSection section_;
};
