/*
 * Loads the documentation centres from an ini file and narrows the coordinate systems and
 * transformations of the UCS library to those that a centre may use. ReadOffices fills a vector in
 * which a centre's index is its position, and GetOffices keeps that vector for the rest of the
 * run, so a changed file counts only after a restart. The filters get their centre through
 * GetOffice, which falls back to entry 0. That entry has no systems, and a centre without systems
 * restricts nothing to a list of its own.
 */
#include "core/register/offices.h"

#include "core/coretext.h"
#include "core/register/registerfile.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/tokenizer.h"

#include <algorithm>
#include <array>

namespace {

// The highest index a row may claim, which bounds the vector in ReadOffices to 65 entries with
// entry 0.
constexpr int mostOffices = 64;

// "x y, x y, ..."
QvPoints3 ParseArea(std::string_view text)
{
    // The first number of a pair is the northing: "500 600, 510 620" gives the corners (500, 600)
    // and (510, 620).
    QvPoints3 area;
    qv::Tokenizer points(text);
    while (const auto point = points.StrTok(',', true)) {
        qv::Tokenizer numbers(*point);
        const double north = qv::LeadingReal(numbers.StrTok(' ').value_or(""));
        const double east = qv::LeadingReal(numbers.StrTok(' ').value_or(""));
        area.emplace_back(north, east);
    }
    return area;
}

} // namespace

// The result points into `systems`, so it holds only while that list stays unchanged. Null means
// that the centre does not list the system.
const qv::OfficeUcs* qv::Office::FindUcs(std::string_view ucs) const
{
    const auto found =
        std::ranges::find_if(systems, [&](const OfficeUcs& known) { return EqualNoCase(known.name, ucs); });
    return found == systems.end() ? nullptr : &*found;
}

std::vector<qv::Office> qv::ReadOffices(const std::filesystem::path& file)
{
    // Entry 0 exists before the file is opened. A file that cannot be loaded therefore still gives
    // a list of one, which GetOffice relies on.
    std::vector<Office> offices(1);
    offices[0].name = "<< wybierz miasto lub powiat >>"_pl;
    CQvIniFileSection section("BIURA", file);
    if (section.Load().IsError())
        return offices;
    // The order of rows matters: systems belong to the last centre above them, and an area to the
    // last system. Rows without such an owner are skipped.
    Office* office = nullptr;
    for (int i = 0; i < section.GetCount(); ++i) {
        const std::string key = section.GetKey(i);
        const std::string line = section.GetValue(i);
        const LineValues values(line);
        if (key == "BIURO") {
            const int index = values.Integer(1);
            // Cleared before the index is checked, so that the rows of a refused centre do not end
            // up in the one before it.
            office = nullptr;
            if (index < 1 || index > mostOffices)
                continue;
            // The list only grows, and gaps become nameless entries: a first index of 5 makes six
            // entries, 1 to 4 empty. The pointer is taken after the resize because that may move
            // the entries. A repeated index replaces the former centre with its systems.
            offices.resize(std::max(offices.size(), static_cast<std::size_t>(index) + 1));
            office = &offices[static_cast<std::size_t>(index)];
            *office = {values.Text(2), values.Has(3) ? " " + values.Text(3) : std::string(), values.Text(4), {}};
        } else if (key == "UKLAD" && office)
            office->systems.push_back(
                {values.Text(1), {values.Real(3), values.Real(2), values.Real(4), values.Real(5)}, {}});
        else if (key == "OBSZAR" && office && !office->systems.empty())
            office->systems.back().workingArea = ParseArea(line);
    }
    return offices;
}

std::span<const qv::Office> qv::GetOffices()
{
    static const std::vector<Office> offices = ReadOffices(FindWithoutCase(DataFolder() / "System_cfg/Biura.ini"));
    return offices;
}

const qv::Office& qv::GetOffice(int index)
{
    const std::span<const Office> offices = GetOffices();
    return offices[index > 0 && static_cast<std::size_t>(index) < offices.size() ? static_cast<std::size_t>(index) : 0];
}

int qv::FindOfficeIndex(std::string_view name)
{
    const std::span<const Office> offices = GetOffices();
    if (name.empty()) // as are the places of numbers without an office
        return 0;
    // The search begins at 1 because entry 0 holds a prompt, not a centre. Of equal names the
    // first counts.
    for (std::size_t i = 1; i < offices.size(); ++i)
        if (EqualNoCase(offices[i].name, name))
            return static_cast<int>(i);
    return 0;
}

std::optional<CQvUcs> GetAllowedUcs(std::string_view name, int officeIndex)
{
    qv::Result<CQvUcs> ucs = CQvUcs::GetQvUcs(name);
    if (ucs.IsError())
        return std::nullopt;
    const qv::Office& office = qv::GetOffice(officeIndex);
    // Here the system keeps the window that the library gave it.
    if (office.systems.empty())
        return ucs.value;
    const qv::OfficeUcs* allowed = office.FindUcs(name);
    if (!allowed)
        return std::nullopt;
    ucs.value.SetTop(allowed->window.top);
    ucs.value.SetBottom(allowed->window.bottom);
    ucs.value.SetLeft(allowed->window.left);
    ucs.value.SetRight(allowed->window.right);
    return ucs.value;
}

std::vector<CQvUcs::CNameDescription> GetAllowedUcsNames(int officeIndex)
{
    // Systems for the exchange with older maps: a job that has one opens, a new job does not get one.
    static constexpr std::array<std::string_view, 3> notOffered = {"ELD79_", "ELD84_", "LUCS04"};
    const qv::Office& office = qv::GetOffice(officeIndex);
    std::vector<CQvUcs::CNameDescription> names = CQvUcs::GetNameUcsArr();
    // For a centre with systems its own list alone decides, so it may offer even a family that is
    // held back otherwise.
    std::erase_if(names, [&](const CQvUcs::CNameDescription& ucs) {
        return office.systems.empty()
                   ? std::ranges::any_of(notOffered,
                                         [&](std::string_view family) { return ucs.name.starts_with(family); })
                   : !office.FindUcs(ucs.name);
    });
    return names;
}

qv::Result<CQvUcsTransformation> GetAllowedUcsTransformation(std::string_view source, std::string_view target,
                                                             int officeIndex)
{
    if (!GetAllowedUcs(source, officeIndex) || !GetAllowedUcs(target, officeIndex))
        return CQvError(qv::Format(qv::CoreText(6042), source, target)).SetErrFileAndLine();
    return CQvUcsTransformation::GetQvUcsTransformation(source, target);
}

qv::Result<CQvUcsTransformation> GetAllowedUcsTransformationByName(std::string_view name, int officeIndex)
{
    qv::Result<CQvUcsTransformation> found = CQvUcsTransformation::GetQvUcsTransformation(name);
    // An unknown name keeps the library's own error; the ends are looked at only when there is a
    // transformation to ask.
    if (!found.IsError() && !(GetAllowedUcs(found.value.GetSrcCoordSystemName(), officeIndex) &&
                              GetAllowedUcs(found.value.GetTrgCoordSystemName(), officeIndex)))
        return CQvError(qv::Format(qv::CoreText(6041), name)).SetErrFileAndLine();
    return found;
}

std::vector<CQvUcsTransformation::CNameUcsTransformation> GetAllowedUcsTransformationNames(std::string_view ucs,
                                                                                           int officeIndex)
{
    if (!GetAllowedUcs(ucs, officeIndex))
        return {};
    auto names = CQvUcsTransformation::GetNameUcsTransformationArr(ucs).value;
    // The start is already known to be allowed, but the target is not, so each name goes through
    // the full check.
    std::erase_if(
        names, [&](const auto& entry) { return GetAllowedUcsTransformationByName(entry.name, officeIndex).IsError(); });
    return names;
}
