// Named settings of the codes: what is drawn, in which colour, under which name. A named one lies in the user's
// own file, that of a job beside the job.
#include "core/register/registercontent.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/quoting.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

std::string_view OrCurrentJob(std::string_view name)
{
    return name.empty() ? CGCodeRegister::CurrentJobConfiguration() : name;
}

// A bracket would break the section's header line, and a control character such as a line feed
// would split it. The cast matters where char is signed: bytes above 127, as in Polish letters,
// would otherwise be negative, compare less than a space and be refused.
bool CanNameSection(std::string_view name)
{
    return std::ranges::none_of(name,
                                [](char c) { return c == '[' || c == ']' || static_cast<unsigned char>(c) < ' '; });
}

} // namespace

// An empty name means the job's own configuration, and case does not matter in the comparison. Any
// other name leads to the user's file, whatever the job. The result is empty when the job's
// configuration is wanted without a job file, so callers must test for that.
fs::path CGCodeRegister::GetConfigFileName(std::string_view name, const fs::path& jobFile)
{
    if (!qv::EqualNoCase(OrCurrentJob(name), CurrentJobConfiguration()))
        return qv::UserSettingsFolder() / "Konfig.ini";
    if (jobFile.empty())
        return {};
    // "Praca.pqf" and "Praca.pqv" are two jobs.
    fs::path file = jobFile.stem();
    // "Praca.pqf" gives "Praca_pqf_Konfig.ini"; a job without an extension gives
    // "Praca__Konfig.ini".
    file += "_";
    file += jobFile.has_extension() ? jobFile.extension().native().substr(1) : fs::path::string_type();
    file += "_Konfig.ini";
    return jobFile.parent_path() / file;
}

const std::string& CGCodeRegister::GetConfigurationName() const
{
    return content_->configurationName;
}

// The name is taken over even when loading fails; the codes then keep their settings. Codes
// without a line of their own keep them too.
bool CGCodeRegister::LoadVisibilityConfig(std::string_view name, const fs::path& jobFile)
{
    content_->configurationName = OrCurrentJob(name);
    const fs::path file = GetConfigFileName(name, jobFile);
    CQvIniFileSection section(content_->configurationName, file);
    if (file.empty() || section.Load().IsError())
        return false;
    for (int i = 0; i < section.GetCount(); ++i)
        if (section.GetKey(i) == "KOD")
            content_->ApplyConfigurationLine(section.GetValue(i));
    return true;
}

// Fields count from 1: code number, visible, descriptions visible, colour, name format, in the
// order SaveVisibilityConfig writes them. A field that is not there leaves its setting as it was.
void CGCodeRegister::Content::ApplyConfigurationLine(const std::string& line)
{
    const qv::LineValues values(line);
    const std::ptrdiff_t position = index.PositionOf(index.FindCode(values.Integer(1)));
    if (position < 0)
        return;
    CODESTC& code = *catalogue.codes[static_cast<std::size_t>(position)];
    if (values.Has(2))
        code.settings.visible = values.Integer(2) != 0;
    if (values.Has(3))
        code.settings.descriptionsVisible = values.Integer(3) != 0;
    if (values.Has(4))
        code.settings.colour = {values.Bits(4)};
    // An empty text is a format too, so it is enough that the field is there.
    if (values.Count() >= 5)
        code.settings.nameFormat = CQvDescriptionFormat(values.Text(5));
    ShowDescriptions(code);
}

// Without a job file there is nothing to write, and that counts as success.
CQvError CGCodeRegister::SaveVisibilityConfig(std::string_view name, const fs::path& jobFile) const
{
    const fs::path file = GetConfigFileName(name, jobFile);
    if (file.empty())
        return {};
    if (!CanNameSection(name))
        return CQvError("Nazwa konfiguracji nie może zawierać znaków [ i ]."_pl).SetErrFileAndLine();
    CQvIniFileSection section(OrCurrentJob(name), file);
    for (const auto& code : content_->catalogue.codes) {
        const CodeSettings& settings = code->settings;
        // The colour goes out as a signed 32-bit number: 0xFFFFFFFF is written as -1.
        section.AddLine("KOD", std::to_string(code->number) + (settings.visible ? ",1" : ",0") +
                                   (settings.descriptionsVisible ? ",1," : ",0,") +
                                   std::to_string(static_cast<std::int32_t>(settings.colour.value)) + "," +
                                   QuotStr(settings.nameFormat.GetText()));
    }
    // The user's own folder comes into being with the first settings; a failure shows when the file is written.
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    return section.Insert().SetErrFileAndLine();
}
