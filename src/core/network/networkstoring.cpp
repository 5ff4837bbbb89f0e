#include "core/network/networkstoring.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectedit.h"
#include "core/register/coderegister.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/geometry/vectors.h"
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

std::string_view NameOfNumber(const CGDatabase& database, const CODESTC& code, PointNumber kind)
{
    return kind == PointNumber::OtherOrOwn && database.GetRegister().GetCodeFieldDef(otherNumber, &code) ? otherNumber
                                                                                                         : ownNumber;
}

// The upper bound of a class described as "0.10 - 0.30", or with decimal commas.
std::optional<double> UpperBound(std::string_view description)
{
    const std::string withPoints = WithPoint(description);
    Tokenizer words(withPoints);
    std::vector<std::string_view> found;
    while (const auto word = words.StrTokenize(" "))
        if (!word->empty())
            found.push_back(*word);
    if (found.size() < 3 || !ParseReal(found[0]))
        return {};
    return ParseReal(found[2]);
}

// The narrowest class that reaches to the error, else the widest one that is there, in whatever order they stand.
std::optional<std::string> AccuracyClass(const FIELDDEFSTC& field, double error)
{
    constexpr int hundredths = -2;
    constexpr double rounding = 1e-9;
    const double rounded = std::abs(GMRound(error, hundredths));
    const FIELDVALUESTC* best = nullptr;
    double bestBound = 0;
    for (const FIELDVALUESTC& value : field.values) {
        const auto bound = UpperBound(value.description);
        if (!bound)
            continue;
        const bool reaches = *bound + rounding >= rounded, bestReaches = bestBound + rounding >= rounded;
        if (!best || (reaches ? !bestReaches || *bound < bestBound : !bestReaches && *bound > bestBound)) {
            best = &value;
            bestBound = *bound;
        }
    }
    return best ? std::optional(best->value) : std::nullopt;
}

void SetAccuracy(const CGDatabase& database, MapObject& object, double error)
{
    const FIELDDEFSTC* accuracy = database.GetRegister().GetCodeFieldDef(accuracyClass, object.code);
    if (accuracy && IsSet(error))
        if (const auto value = AccuracyClass(*accuracy, error))
            SetAttrValue(database, object, accuracyClass, *value);
}

// As the map would hold it. Nothing for a code under which no points may be entered.
std::optional<MapObject> ToObject(const CGDatabase& database, const PointToStore& point,
                                  std::string_view jobNumber = {})
{
    const CODESTC* code = database.GetRegister().GetCodeByName(point.code, CodeRight::Insert);
    if (!code)
        return {};
    MapObject object(*code, point.position);
    SetAccuracy(database, object, point.error);
    SetAttrValue(database, object, NameOfNumber(database, *code, PointNumber::OtherOrOwn), point.number);
    return WithJobData(database, std::move(object), jobNumber);
}

std::vector<OBJHANDLE> FindCalled(const CGDatabase& database, std::string_view code, std::string_view number,
                                  PointNumber kind)
{
    const CODESTC* known = database.GetRegister().GetCodeByName(code);
    if (!known)
        return {};
    const bool isOther = NameOfNumber(database, *known, kind) == otherNumber;
    return FindPointsByNumber(database, *known, number, isOther ? NumberField::Previous : NumberField::Own);
}

// The point that an earlier result has put in the same place, when its accuracy has become another one.
const MapObject* FindInaccurate(const CGDatabase& database, const PointToStore& point, const MapObject& computed)
{
    const std::string_view accuracy = computed.ValueOf(accuracyClass);
    const std::string_view number = NameOfNumber(database, *computed.code, PointNumber::OtherOrOwn);
    if (!IsSet(point.error) || accuracy.empty())
        return nullptr;
    for (const OBJHANDLE handle : database.FindPointsNear(computed.position, samePlace)) {
        const MapObject* stored = database.GetLiveObject(handle);
        if (stored && stored->code == computed.code && stored->ValueOf(number) == computed.ValueOf(number) &&
            database.IsOfThisJob(*stored))
            return stored->ValueOf(accuracyClass) == accuracy ? nullptr : stored;
    }
    return nullptr;
}

} // namespace

std::optional<CONSTPNT_STC> FixedPointOf(const CGDatabase& database, const MapObject& object, PointNumber number)
{
    const auto value = ObjGetAttrValue(object, NameOfNumber(database, *object.code, number));
    if (!value || value->empty())
        return {};
    return CONSTPNT_STC{object.code->name, *value, object.position.x, object.position.y};
}

PlaceOnMap FindPointOnMap(const CGDatabase& database, std::string_view code, std::string_view number, PointNumber kind)
{
    const auto [point, isAmbiguous] = FindMeantPoint(database, FindCalled(database, code, number, kind), samePlace);
    return {point ? std::optional(database.GetLiveObject(point)->position) : std::nullopt, isAmbiguous};
}

std::optional<CQvPoint2> FindNearestOnMap(const CGDatabase& database, const CONSTPNT_STC& typed, PointNumber kind)
{
    std::vector<OBJHANDLE> points = FindCalled(database, typed.code, typed.number, kind);
    SortByDistance(database, points, {typed.x, typed.y});
    return points.empty() ? std::nullopt : std::optional(database.GetLiveObject(points.front())->position);
}

bool IsPointCode(const CGDatabase& database, std::string_view name)
{
    const CODESTC* code = database.GetRegister().GetCodeByName(name, CodeRight::Insert);
    return code && (code->type == CodeType::Point || code->type == CodeType::Vertex);
}

KnownPoints FindKnownPoints(const CGDatabase& database, const std::vector<PointToStore>& points,
                            const PointStoring& storing)
{
    KnownPoints known;
    for (const PointToStore& point : points) {
        const std::optional<MapObject> computed = ToObject(database, point);
        if (!computed)
            continue;
        const MapObject* misplaced = FindMisplaced(database, *computed);
        const bool isOfCentre = misplaced && !database.IsOfThisJob(*misplaced);
        if (misplaced && !isOfCentre)
            known.misplaced.push_back(
                {point.number, misplaced->handle, GMVectLen(misplaced->position, computed->position)});
        const bool isInaccurate = !misplaced && FindInaccurate(database, point, *computed);
        if (isInaccurate)
            known.inaccurate.push_back(point.number);
        const bool isCorrected = isInaccurate ? storing.renewAccuracy : misplaced && !isOfCentre && storing.movePoints;
        if (!isCorrected)
            known.similar.Add(isOfCentre ? PointTwin::OfCentre : FindTwin(database, *computed), point.number);
    }
    return known;
}

namespace {

// One storing of a network.
class NetworkPoints
{
public:
    NetworkPoints(CGDatabase& database, const PointStoring& storing) : database_(database), storing_(storing) {}

    StoredPoints Run(const std::vector<PointToStore>& points)
    {
        CGDatabase::Transaction transaction(database_);
        std::vector<OBJHANDLE> misplaced, inaccurate;
        for (const PointToStore& point : points) {
            misplaced.push_back(storing_.movePoints ? FindMove(point) : OBJHANDLE());
            inaccurate.push_back(storing_.renewAccuracy && !misplaced.back() ? FindRenewal(point) : OBJHANDLE());
        }
        corrected_.Move(database_);
        for (std::size_t i = 0; i < points.size(); ++i) {
            CQvError error = misplaced[i]    ? Renew(misplaced[i], points[i], result_.moved)
                             : inaccurate[i] ? Renew(inaccurate[i], points[i], result_.renewed)
                                             : Add(points[i]);
            if (error.IsError())
                result_.refused.push_back({points[i].number, std::move(error)});
        }
        transaction.Commit();
        return std::move(result_);
    }

private:
    OBJHANDLE FindMove(const PointToStore& point)
    {
        const std::optional<MapObject> computed = ToObject(database_, point);
        const MapObject* misplaced = computed ? FindMisplaced(database_, *computed) : nullptr;
        const bool isMoved =
            misplaced && database_.IsOfThisJob(*misplaced) && corrected_.Add(*misplaced, point.position);
        return isMoved ? misplaced->handle : OBJHANDLE();
    }

    OBJHANDLE FindRenewal(const PointToStore& point) const
    {
        const std::optional<MapObject> computed = ToObject(database_, point);
        const MapObject* inaccurate = computed ? FindInaccurate(database_, point, *computed) : nullptr;
        return inaccurate ? inaccurate->handle : OBJHANDLE();
    }

    // The accuracy is that of the new result.
    CQvError Renew(OBJHANDLE handle, const PointToStore& point, std::vector<std::string>& renewals)
    {
        if (CQvError error = corrected_.GetRefusal(handle); error.IsError())
            return error;
        MapObject renewed = *database_.GetLiveObject(handle);
        SetAccuracy(database_, renewed, point.error);
        CQvError error = StoreChanged(database_, std::move(renewed));
        if (!error.IsError())
            renewals.push_back(point.number);
        return error;
    }

    CQvError Add(const PointToStore& point)
    {
        std::optional<MapObject> object = ToObject(database_, point, storing_.jobNumber);
        if (!object)
            return CQvError("Nieprawidłowy kod."_pl, point.code);
        if (storing_.skipSimilar && FindTwin(database_, *object) != PointTwin::None) {
            result_.skipped.push_back(point.number);
            return {};
        }
        if (CQvError error = CheckObjectCoordinates(database_, *object); error.IsError())
            return error;
        if (!database_.AddObject(*std::move(object)))
            return CQvError("Nie można zapisać punktu w bazie."_pl);
        result_.stored.push_back(point.number);
        return {};
    }

    CGDatabase& database_;
    const PointStoring& storing_;
    CorrectedPoints corrected_;
    StoredPoints result_;
};

} // namespace

StoredPoints StorePoints(CGDatabase& database, const std::vector<PointToStore>& points, const PointStoring& storing)
{
    return NetworkPoints(database, storing).Run(points);
}

} // namespace qv
