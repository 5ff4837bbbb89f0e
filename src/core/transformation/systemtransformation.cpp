/*
 * Builds a transformation by its name, as far as the office admits both of its systems. A plain
 * one is made first; if a parameter file is named, the plain one serves to load that file, and the
 * loaded data go into a second build of the same transformation. A failure at any step ends the
 * work and is handed up.
 */
#include "core/transformation/systemtransformation.h"

#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/ucs/corrections1965.h"

namespace {

qv::Result<CQvGlobalTransformation> Make(const CQvUcsTransformation& between, int officeIndex,
                                         CQvHausbrandt hausbrandt = {})
{
    const auto source = GetAllowedUcs(between.GetSrcCoordSystemName(), officeIndex);
    const auto target = GetAllowedUcs(between.GetTrgCoordSystemName(), officeIndex);
    // The dereferences below rely on this check.
    if (!source || !target)
        return CQvError("Ośrodek nie dopuszcza układu tej transformacji."_pl).SetErrFileAndLine();
    auto corrections = qv::Corrections1965::Load(qv::DataFolder() / qv::Corrections1965::FileName);
    if (corrections.IsError())
        return corrections.error;
    CQvGlobalTransformation made;
    CQvError error = made.SetTransParam(between, *source, *target,
                                        std::make_shared<const qv::Corrections1965>(std::move(corrections.value)),
                                        std::move(hausbrandt));
    // What SetTransParam reported travels beside the object, so a caller has to look at the error
    // as well as at the value.
    return {std::move(made), std::move(error)};
}

} // namespace

qv::Result<CQvGlobalTransformation> qv::MakeSystemTransformation(std::string_view name, int officeIndex,
                                                                 std::string_view hausbrandtFile)
{
    const auto between = GetAllowedUcsTransformationByName(name, officeIndex);
    if (between.IsError())
        return between.error;
    // Loading a parameter file needs a working transformation, hence this one without Hausbrandt's
    // data. With no file named it is already the result.
    auto plain = Make(between.value, officeIndex);
    if (plain.IsError() || hausbrandtFile.empty())
        return plain;
    // Lets the loader obtain transformations between other pairs of systems, under the rules of
    // the same office.
    const auto toOther = [officeIndex](std::string_view from, std::string_view to) -> Result<CQvGlobalTransformation> {
        const auto found = GetAllowedUcsTransformation(from, to, officeIndex);
        if (found.IsError())
            return CQvError(Format("Brak definicji transformacji pomiędzy układami '%s' a '%s' dla procedury "
                                   "rozrzucenia odchyłek metodą Hausbrandta."_pl,
                                   from, to));
        return Make(found.value, officeIndex);
    };
    // Both systems can be dereferenced here, because Make has already failed if the office lacks
    // either.
    auto hausbrandt = LoadHausbrandtFile(hausbrandtFile, plain.value,
                                         *GetAllowedUcs(between.value.GetSrcCoordSystemName(), officeIndex),
                                         *GetAllowedUcs(between.value.GetTrgCoordSystemName(), officeIndex), toOther);
    if (hausbrandt.IsError())
        return hausbrandt.error;
    return Make(between.value, officeIndex, std::move(hausbrandt.value));
}

std::vector<CQvHausbrandt::CUsrNameFileName> qv::ListHausbrandtFiles(std::string_view transformation)
{
    return CQvHausbrandt::LoadParamFileArr(DataFolder() / "Ucs.ini", transformation);
}
