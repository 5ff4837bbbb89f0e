// Points and observations of a horizontal network, kept in step: every number that an observation names is a fixed or a
// computed point, and a computed point that no observation names any more goes. Nothing here asks the user: what
// contradicts earlier data comes back as a question, to be answered with a second call.
#pragma once

#include "core/network/observations.h"
#include "qvcommon/base/qverror.h"

#include <algorithm>
#include <optional>
#include <span>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace qv {

// Which lists the window has.
enum class NetworkKind
{
    Adjustment,  // all of them
    Traverses,   // no directions
    Intersection // no traverses and no azimuths
};

bool HasTable(NetworkKind kind, NetworkTable table);

enum class OnConflict
{
    Ask,
    Replace,
    Keep
};

struct NetworkChange
{
    enum class Outcome
    {
        Added,
        Merged,  // completed what was there
        Kept,    // all of it was known
        Refused, // `text` tells why
        Ask      // `text` is the question whether the new data shall replace the old ones
    };
    Outcome outcome = Outcome::Added;
    std::string text = {};

    bool IsDone() const { return outcome != Outcome::Refused && outcome != Outcome::Ask; }
};

struct NetworkDecimals
{
    int lengths = 2; // and coordinates
    int angles = 4;

    // Of mean errors and corrections in metres, which few decimals would show as none.
    int LengthErrors() const { return std::max(lengths, 4); }
    int Of(NetworkValue kind, bool isError) const
    {
        return kind == NetworkValue::Grads ? angles : isError ? LengthErrors() : lengths;
    }
};

// Nothing for a missing value.
std::string WriteNetworkValue(double value, NetworkValue kind, const NetworkDecimals& decimals, bool isError = false);

class NetworkModel
{
public:
    explicit NetworkModel(NetworkKind kind = NetworkKind::Adjustment, NetworkDecimals decimals = {});

    NetworkKind GetKind() const { return kind_; }
    const NetworkDecimals& GetDecimals() const { return decimals_; }
    bool Has(NetworkTable table) const { return HasTable(kind_, table); }
    bool IsEmpty() const; // computed points do not count

    const std::vector<CONSTPNT_STC>& FixedPoints() const { return fixed_; }
    const std::vector<RESULT_STC>& ComputedPoints() const { return computed_; }
    // Directions, traverses, angles or sides.
    template <typename Row>
    const std::vector<Row>& Rows() const
    {
        return std::get<std::vector<Row>>(rows_);
    }

    std::optional<std::size_t> FindFixed(std::string_view number) const;
    std::optional<std::size_t> FindComputed(std::string_view number) const;
    bool IsPointUsed(std::string_view number) const;

    // --- Points. `place`: above that row, at the end without it.
    NetworkChange AddFixed(CONSTPNT_STC point, std::optional<std::size_t> place = {},
                           OnConflict conflict = OnConflict::Ask);
    // A fixed point of that number gets the coordinates as its own.
    NetworkChange AddComputed(RESULT_STC point, OnConflict conflict = OnConflict::Ask);
    // A new number is taken over by all observations.
    NetworkChange ChangeFixed(std::size_t row, CONSTPNT_STC changed);
    NetworkChange ChangeComputed(std::size_t row, const RESULT_STC& changed);
    // Points that observations name become computed ones.
    void RemoveFixed(std::span<const std::size_t> rows);

    // --- Observations. An angle or side that is there already is completed.
    template <typename Row>
    NetworkChange Add(Row row, std::optional<std::size_t> place = {}, OnConflict conflict = OnConflict::Ask);
    template <typename Row>
    NetworkChange Change(std::size_t row, Row changed);
    template <typename Row>
    void Remove(std::span<const std::size_t> rows);
    // Missing mean errors that the user lets the computation assume; this is no change of the input.
    template <typename Row>
    void SetError(std::size_t row, double Row::*error, double value)
    {
        std::get<std::vector<Row>>(rows_)[row].*error = value;
    }

    const std::vector<NetworkRemark>& Remarks() const { return remarks_; }
    void AddRemarks(std::span<const NetworkRemark> remarks);

    // Mean, above sea level: lengths are reduced with it.
    double TerrainHeight() const { return terrainHeight_; }
    void SetTerrainHeight(double height);

    // --- Results
    void SetApproximate(std::span<const CQvPoint2> positions);
    void SetAdjusted(std::size_t row, const RESULT_STC& adjusted);

    // Since the last computation.
    bool IsInputChanged() const { return isInputChanged_; }
    void InputComputed() { isInputChanged_ = false; }
    // Typing would be lost: no file has it.
    bool IsInputUnsaved() const { return isInputUnsaved_; }
    void InputSaved() { isInputUnsaved_ = false; }

private:
    struct Point
    {
        enum class List
        {
            None,
            Fixed,
            Computed
        };
        List list = List::None;
        std::size_t row = 0;
        std::size_t uses = 0; // in observations
    };

    void Changed() { isInputChanged_ = isInputUnsaved_ = true; }
    void Renumber();
    NetworkChange CheckNumber(std::string& number) const;
    NetworkChange CheckNewNumber(std::string& number) const;
    void RenamePoint(std::string_view from, const std::string& to);
    void Use(const std::string& number);
    void Release(const std::string& number);
    void DropUnused(std::span<const std::string> numbers);
    void DropRemarks();
    template <typename Row>
    NetworkChange CheckRow(Row& row) const;
    template <typename Row>
    std::optional<std::size_t> FindRow(const Row& row);
    template <typename Row>
    NetworkChange Merge(Row& stored, const Row& given, OnConflict conflict);
    template <typename Row>
    std::string QuestionOf(const Row& stored, const Row& given) const;
    std::string PointQuestion(const CONSTPNT_STC& stored, const CONSTPNT_STC& given) const;

    NetworkKind kind_;
    NetworkDecimals decimals_;
    std::vector<CONSTPNT_STC> fixed_;
    std::vector<RESULT_STC> computed_;
    std::tuple<std::vector<DIRECTIONDATA_STC>, std::vector<SEQUENCEDATA_STC>, std::vector<ANGLEDATA_STC>,
               std::vector<EDGEDATA_STC>>
        rows_;
    std::unordered_map<std::string, Point> points_;
    std::vector<NetworkRemark> remarks_;
    double terrainHeight_ = 0;
    // The rows of angles and sides by their point numbers; made anew after rows went or came in between.
    template <typename Row>
    struct RowsByPoints
    {
        std::unordered_map<std::string, std::size_t> rows;
        bool isCurrent = true;
    };
    std::tuple<RowsByPoints<ANGLEDATA_STC>, RowsByPoints<EDGEDATA_STC>> byPoints_;
    bool isInputChanged_ = false;
    bool isInputUnsaved_ = false;
};

} // namespace qv
