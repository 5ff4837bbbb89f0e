/*
 * Answers which coordinate systems can be carried into which, and builds the transformation for a
 * pair or a name. Two kinds are merged: a fixed table with parameters of its own, and two
 * families, state and Libyan, whose members are all related and whose transformations are made on
 * demand without parameters. Listing goes through AppendFrom and lookup through AreRelated; both
 * use the same family lists, so a change of a family reaches both.
 */
#include "qvcommon/ucs/qvucstransformation.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvucs.h"

#include <algorithm>

using qv::FixedTransformation;
using Names = CQvUcsTransformation::CNameUcsTransformation;

namespace {

// The order in which the state systems are offered as targets.
constexpr std::string_view stateTargets[] = {
    "1965_1",  "1965_2",  "1965_3",    "1965_4",    "1965_5",    "1992",      "2000_15",   "2000_18",
    "2000_21", "2000_24", "1942_15_6", "1942_21_6", "1942_15_3", "1942_18_3", "1942_21_3", "1942_24_3",
};

// The order of the sources; the Libyan systems follow in their own order.
constexpr std::string_view sources[] = {
    "2000_15",   "2000_18",   "2000_21",         "2000_24",   "1992",           "1965_1",    "1965_2",    "1965_3",
    "1965_4",    "1965_5",    "ŁÓDŹ"_pl,         "OPOLE",     "OSTRÓW WLKP"_pl, "POZNAŃ"_pl, "RADOM",     "SGROW",
    "SZCZECIN",  "WARSZAWA",  "ZIELONA GÓRA"_pl, "KRAKÓW"_pl, "1942_15_6",      "1942_21_6", "1942_15_3", "1942_18_3",
    "1942_21_3", "1942_24_3",
};

// The ellipsoid alone decides, so a built-in system added on Hayford or Wgs84 joins this family
// and becomes related to all its members.
bool IsLibyan(const qv::UcsDefinition& system)
{
    return system.ellipsoid == qv::Hayford || system.ellipsoid == qv::Wgs84;
}

std::vector<std::string_view> LibyanSystems()
{
    std::vector<std::string_view> names;
    for (const qv::UcsDefinition& system : qv::BuiltInSystems())
        if (IsLibyan(system))
            names.push_back(system.name);
    return names;
}

// Every system of a family can be carried into every other one.
void AppendFamily(std::vector<Names>& list, std::string_view source, std::span<const std::string_view> family)
{
    // A source outside the family adds nothing, which lets AppendFrom try both families for any
    // source.
    if (std::ranges::find(family, source) == family.end())
        return;
    // With 16 state systems, a state source gets 15 entries, such as 1965_1-1992. The lookup by
    // name cuts at the first hyphen, so a source name here must not contain one.
    for (const std::string_view target : family)
        if (target != source)
            list.push_back({std::string(source) + "-" + std::string(target), std::string(source), std::string(target)});
}

void AppendFrom(std::vector<Names>& list, std::string_view source)
{
    AppendFamily(list, source, stateTargets);
    for (const FixedTransformation& fixed : qv::FixedTransformations())
        if (fixed.source == source)
            list.push_back({std::string(fixed.name), std::string(fixed.source), std::string(fixed.target)});
    AppendFamily(list, source, LibyanSystems());
}

CQvUcsTransformation FromFixed(const FixedTransformation& fixed)
{
    // Outside Conformal2 the sixth value adds two entries per unit to the first eight: 3 gives 8 +
    // 2 * 3 = 14. It may be at most 5, since the array ends at 18.
    const std::size_t count =
        fixed.type == qv::TransformationType::Conformal2 ? 10 : 8 + 2 * static_cast<std::size_t>(fixed.parameters[5]);
    return {{std::string(fixed.name), std::string(fixed.source), std::string(fixed.target)},
            fixed.type,
            std::span(fixed.parameters).first(count)};
}

bool AreRelated(std::string_view source, std::string_view target)
{
    const auto holdsBoth = [&](std::span<const std::string_view> family) {
        return std::ranges::find(family, source) != family.end() && std::ranges::find(family, target) != family.end();
    };
    return source != target && (holdsBoth(stateTargets) || holdsBoth(LibyanSystems()));
}

CQvUcsTransformation Geodetic(std::string_view source, std::string_view target)
{
    return {{std::string(source) + "-" + std::string(target), std::string(source), std::string(target)},
            qv::TransformationType::Geodetic};
}

} // namespace

CQvUcsTransformation::CQvUcsTransformation(const CNameUcsTransformation& names, TransformationType type,
                                           std::span<const double> parameters)
    : names_(names), type_(type)
{
    // Filling comes first, so that whatever the caller left out stays NotSet; values beyond
    // ParameterCount are dropped.
    parameters_.fill(qv::NotSet);
    std::ranges::copy(parameters.first(std::min(parameters.size(), ParameterCount)), parameters_.begin());
}

std::vector<Names> CQvUcsTransformation::GetNameUcsTransformationArr()
{
    std::vector<Names> list;
    for (const std::string_view source : sources)
        AppendFrom(list, source);
    for (const std::string_view source : LibyanSystems())
        AppendFrom(list, source);
    return list;
}

qv::Result<std::vector<Names>> CQvUcsTransformation::GetNameUcsTransformationArr(std::string_view source)
{
    // An unknown name is an error, while a known system without transformations gives an empty
    // list.
    if (const auto known = CQvUcs::GetQvUcs(source); known.IsError())
        return CQvError(known.error).SetErrFileAndLine();
    std::vector<Names> list;
    AppendFrom(list, source);
    return list;
}

qv::Result<CQvUcsTransformation> CQvUcsTransformation::GetQvUcsTransformation(std::string_view name)
{
    // The whole name is looked up in the table before it is cut, so a fixed transformation wins
    // over a family pair of the same name.
    const auto fixed = qv::FixedTransformations();
    if (const auto found = std::ranges::find(fixed, name, &FixedTransformation::name); found != fixed.end())
        return FromFixed(*found);
    if (const std::size_t hyphen = name.find('-'); hyphen != std::string_view::npos)
        if (AreRelated(name.substr(0, hyphen), name.substr(hyphen + 1)))
            return Geodetic(name.substr(0, hyphen), name.substr(hyphen + 1));
    return CQvError(qv::FilledText(6002, {name})).SetErrFileAndLine();
}

qv::Result<CQvUcsTransformation> CQvUcsTransformation::GetQvUcsTransformation(std::string_view source,
                                                                              std::string_view target)
{
    // Here the family goes first, unlike in the lookup by name. Among several fixed
    // transformations for one pair, the first in the table is taken.
    if (AreRelated(source, target))
        return Geodetic(source, target);
    for (const FixedTransformation& fixed : qv::FixedTransformations())
        if (fixed.source == source && fixed.target == target)
            return FromFixed(fixed);
    return CQvError(qv::FilledText(6003, {source, target})).SetErrFileAndLine();
}
