/*
 * Connects the network with the points of the map database in both directions. Reading turns a map
 * object into a fixed point or finds the position of a point by code and number. Storing sorts out
 * points that resemble existing ones, then builds, checks and adds the rest within one
 * transaction. Both directions choose the attribute that holds the number through the same
 * function, so a point stored under one number field is looked for in that field again.
 */
#include "core/network/networkstoring.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/checks/duplicates.h"
#include "core/database/positioncheck.h"
#include "core/register/coderegister.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr std::string_view otherNumber = SystemField::PreviousNumber;
constexpr std::string_view ownNumber = SystemField::Number;
constexpr std::string_view accuracyClass = "BLP";
constexpr double samePlace = 0.005; // networks are adjusted to millimetres

// The other number is used only if the caller allows it and the code defines that field; otherwise
// the point's own number serves.
std::string_view NameOfNumber(const CGDatabase& database, const CODESTC& code, PointNumber kind)
{
    return kind == PointNumber::OtherOrOwn && database.GetRegister().GetCodeFieldDef(otherNumber, &code) ? otherNumber
                                                                                                         : ownNumber;
}

// The upper bound of a class described as "0.10 - 0.30", or with decimal commas.
std::optional<double> UpperBound(std::string_view description)
{
    // The words found below are views, so this converted text has to live until the bound is
    // parsed.
    const std::string withPoints = WithPoint(description);
    Tokenizer words(withPoints);
    std::vector<std::string_view> found;
    while (const auto word = words.StrTokenize(" "))
        if (!word->empty())
            found.push_back(*word);
    // The description must have its parts separated by spaces: "0.10 - 0.30" gives three words and
    // the bound 0.30, while "0.10-0.30" is a single word and gives nothing. The middle word is not
    // checked.
    if (found.size() < 3 || !ParseReal(found[0]))
        return {};
    return ParseReal(found[2]);
}

// The narrowest class that reaches to the error, else the widest one that is there, in whatever order they stand.
std::optional<std::string> AccuracyClass(const FIELDDEFSTC& field, double error)
{
    constexpr int hundredths = -2;
    constexpr double rounding = 1e-9;
    // The error is compared in hundredths, so 0.304 becomes 0.30 and still fits a class that ends
    // at 0.30. The small tolerance below keeps binary fractions from spoiling that equality.
    const double rounded = std::abs(GMRound(error, hundredths));
    const FIELDVALUESTC* best = nullptr;
    double bestBound = 0;
    for (const FIELDVALUESTC& value : field.values) {
        const auto bound = UpperBound(value.description);
        if (!bound)
            continue;
        // With bounds 0.60, 0.10, 0.30 and an error of 0.20, 0.60 is taken first, 0.10 does not
        // reach and is passed over, and 0.30 replaces 0.60 as the narrower one that reaches. With
        // an error of 0.90 none reaches and 0.60 stays as the widest.
        const bool reaches = *bound + rounding >= rounded, bestReaches = bestBound + rounding >= rounded;
        if (!best || (reaches ? !bestReaches || *bound < bestBound : !bestReaches && *bound > bestBound)) {
            best = &value;
            bestBound = *bound;
        }
    }
    return best ? std::optional(best->value) : std::nullopt;
}

// Leaves the object as it is when its code has no such field, the error is not set, or no class
// description can be read.
void SetAccuracy(const CGDatabase& database, MapObject& object, double error)
{
    const FIELDDEFSTC* accuracy = database.GetRegister().GetCodeFieldDef(accuracyClass, object.code);
    if (accuracy && IsSet(error))
        if (const auto value = AccuracyClass(*accuracy, error))
            SetAttrValue(database, object, accuracyClass, *value);
}

// An unknown code gives an empty list, the same as a number that no point bears.
std::vector<OBJHANDLE> FindCalled(const CGDatabase& database, std::string_view code, std::string_view number,
                                  PointNumber kind)
{
    const CODESTC* known = database.GetRegister().GetCodeByName(code);
    if (!known)
        return {};
    const bool isOther = NameOfNumber(database, *known, kind) == otherNumber;
    return FindPointsByNumber(database, *known, number, isOther ? NumberField::Previous : NumberField::Own);
}

// Any error from the check counts as similarity; only the position is looked at, not the code or
// number.
bool IsSimilar(const CGDatabase& database, const PointToStore& point)
{
    return CheckPointExists(database, point.position).IsError();
}

// The object is completed and checked before it goes to the database, so a refusal leaves nothing
// behind. Attributes have to be set before the last step, which moves the object away.
CQvError Add(CGDatabase& database, const PointToStore& point, std::string_view jobNumber)
{
    const CODESTC* code = database.GetRegister().GetCodeByName(point.code, CodeRight::Insert);
    if (!code)
        return CQvError("Nieprawidłowy kod."_pl, point.code);
    MapObject object(*code, point.position);
    SetAccuracy(database, object, point.error);
    SetAttrValue(database, object, NameOfNumber(database, *code, PointNumber::OtherOrOwn), point.number);
    if (CQvError error = CheckObjectCoordinates(database, object); error.IsError())
        return error;
    const bool isStored(database.AddObject(WithJobData(database, std::move(object), jobNumber)));
    return isStored ? CQvError() : CQvError("Nie można zapisać punktu w bazie."_pl);
}

} // namespace

// A point without a number, or with an empty one, gives nothing, as the network refers to points
// by number. The object must have a code, since it is used unchecked.
std::optional<CONSTPNT_STC> FixedPointOf(const CGDatabase& database, const MapObject& object, PointNumber number)
{
    const auto value = ObjGetAttrValue(object, NameOfNumber(database, *object.code, number));
    if (!value || value->empty())
        return {};
    return CONSTPNT_STC{object.code->name, *value, object.position.x, object.position.y};
}

// The ambiguity is passed on separately from the position, so a caller should look at both.
PlaceOnMap FindPointOnMap(const CGDatabase& database, std::string_view code, std::string_view number, PointNumber kind)
{
    const auto [point, isAmbiguous] = FindMeantPoint(database, FindCalled(database, code, number, kind), samePlace);
    return {point ? std::optional(database.GetLiveObject(point)->position) : std::nullopt, isAmbiguous};
}

bool IsPointCode(const CGDatabase& database, std::string_view name)
{
    const CODESTC* code = database.GetRegister().GetCodeByName(name, CodeRight::Insert);
    return code && (code->type == CodeType::Point || code->type == CodeType::Vertex);
}

// Applies the same test as StorePoints does with skipSimilar, so the user can be asked beforehand.
// An empty list gives false.
bool HasSimilarPoints(const CGDatabase& database, const std::vector<PointToStore>& points)
{
    return std::ranges::any_of(points, [&](const PointToStore& point) { return IsSimilar(database, point); });
}

// The number of each given point ends up in exactly one of the lists: skipped, refused with its
// error, or stored.
StoredPoints StorePoints(CGDatabase& database, const std::vector<PointToStore>& points, const PointStoring& storing)
{
    StoredPoints result;
    std::vector<PointToStore> added;
    // Before the first one is stored: neighbours in the network do not count.
    for (const PointToStore& point : points)
        if (storing.skipSimilar && IsSimilar(database, point))
            result.skipped.push_back(point.number);
        else
            added.push_back(point);
    CGDatabase::Transaction transaction(database);
    for (const PointToStore& point : added)
        if (CQvError error = Add(database, point, storing.jobNumber); error.IsError())
            result.refused.push_back({point.number, std::move(error)});
        else
            result.stored.push_back(point.number);
    // Reached even if some points were refused: one bad point does not hold back the others.
    transaction.Commit();
    return result;
}

} // namespace qv
