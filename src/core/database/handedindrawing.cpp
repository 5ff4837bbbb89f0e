/*
 * Keeps the placements of an object's labels and symbols as lines of text in the job, and restores
 * them from there. A line holds the identifier, a letter for the kind and then the fields, parted
 * by tabs. LineWriter and LineReader are both driven by the same Transfer functions, so writing
 * and reading share one field order. LinesFor gives the lines of the object as it is, KnownLines
 * those noted in the job; the public functions compare, replace or read them.
 */
#include "core/database/handedindrawing.h"

#include "core/database/exportmarks.h"
#include "core/database/gdatabase.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <concepts>
#include <utility>

namespace {

constexpr char label = 'D', symbol = 'V', separator = '\t';

class LineWriter
{
public:
    LineWriter(std::string start, char kind) : line_(std::move(start) + kind) {}

    void operator()(const qv::PooledText& text) { Add(text.View()); }
    void operator()(double number) { Add(qv::FormatGeneral(number)); }
    void operator()(std::integral auto number) { Add(std::to_string(number)); }
    // Moves the text out, so it has to be the last call on a writer.
    std::string Take() { return std::move(line_); }

private:
    void Add(std::string_view field) { (line_ += separator) += field; }

    std::string line_;
};

// Reads the fields in the order in which LineWriter put them. It holds views into the line, which
// must outlive it; a line that is too short yields empty fields, and these become NotSet for real
// numbers and 0 for integers.
class LineReader
{
public:
    LineReader(std::string_view line, qv::TextPool& texts) : rest_(line), texts_(texts)
    {
        Next(); // the identifier
        kind_ = Next();
    }

    char Kind() const { return kind_.empty() ? '\0' : kind_.front(); }
    void operator()(qv::PooledText& text) { text = texts_.Add(Next()); }
    void operator()(double& number) { number = qv::ParseReal(Next()).value_or(qv::NotSet); }
    template <std::integral Number>
    void operator()(Number& number)
    {
        number = static_cast<Number>(qv::ParseInteger(Next()).value_or(0));
    }

private:
    std::string_view Next()
    {
        const std::string_view field = rest_.substr(0, rest_.find(separator));
        // The minimum covers the last field, which has no separator after it: for "b" it removes
        // one character, not two.
        rest_.remove_prefix(std::min(field.size() + 1, rest_.size()));
        return field;
    }

    std::string_view rest_, kind_;
    qv::TextPool& texts_;
};

// The order of the calls is the format of the line. A field added or moved here shifts those after
// it in lines already noted.
template <typename Stream>
void Transfer(Stream& stream, DESCPLACESTC& place)
{
    stream(place.scaleName);
    stream(place.secondName);
    stream(place.key);
    stream(place.number);
    stream(place.alignment);
    stream(place.heightFactor);
    stream(place.angle);
    for (CQvPoint2* point : {&place.position, &place.leader}) {
        stream(point->x);
        stream(point->y);
    }
    // The flags pass through a plain integer that a stream can read or write. When writing,
    // putting them back changes nothing.
    std::uint16_t flags = place.flags.ToBits();
    stream(flags);
    place.flags = decltype(place.flags)::FromBits(flags);
}

template <typename Stream>
void Transfer(Stream& stream, SYMBPLACESTC& place)
{
    auto kind = static_cast<std::int32_t>(place.kind);
    stream(place.scaleName);
    stream(kind);
    stream(place.key);
    stream(place.position.x);
    stream(place.position.y);
    for (double& parameter : place.parameters)
        stream(parameter);
    stream(place.flags);
    place.kind = static_cast<SYMBPLACESTC::Kind>(kind);
}

std::string StartOfLines(const MapObject& object)
{
    // The separator belongs to the start: without it, the search for identifier 12 would also
    // match the lines of 123.
    return std::string(object.ValueOf(SystemField::Identifier)) + separator;
}

std::set<std::string> LinesFor(const MapObject& object)
{
    std::set<std::string> lines;
    // The placement is taken by value because Transfer needs an object it may change.
    const auto add = [&](char kind, auto place) {
        LineWriter line(StartOfLines(object), kind);
        Transfer(line, place);
        lines.insert(line.Take());
    };
    for (const DESCPLACESTC& place : object.Parts().descriptionPlacements)
        add(label, place);
    for (const SYMBPLACESTC& place : object.Parts().symbolPlacements)
        if (place.kind != SYMBPLACESTC::Kind::OwnPrimitives)
            add(symbol, place);
    return lines;
}

std::set<std::string> KnownLines(const JobData& job, const MapObject& object)
{
    std::set<std::string> lines;
    const std::string start = StartOfLines(object);
    // The set is sorted, so the lines of one object stand together; the walk begins at the first
    // and stops at the first foreign one.
    for (auto line = job.drawingsHandedIn.lower_bound(start);
         line != job.drawingsHandedIn.end() && line->starts_with(start); ++line)
        lines.insert(*line);
    return lines;
}

} // namespace

bool qv::IsDrawingNoted(const JobData& job, const MapObject& object)
{
    // Sets are compared, so the order of the placements does not count.
    return LinesFor(object) == KnownLines(job, object);
}

void qv::NoteDrawingHandedIn(JobData& job, const MapObject& object)
{
    // KnownLines returns a copy, so erasing from the job does not disturb the loop. Without this
    // step, old placements would remain beside the new ones.
    for (const std::string& line : KnownLines(job, object))
        job.drawingsHandedIn.erase(line);
    job.drawingsHandedIn.merge(LinesFor(object));
}

MapObject qv::WithDrawingHandedIn(const CGDatabase& database, MapObject object)
{
    // The object came by value, so the caller's own keeps its placements.
    ObjectParts& parts = object.EditParts();
    parts.descriptionPlacements.clear();
    parts.symbolPlacements.clear();
    for (const std::string& line : KnownLines(database.GetJob(), object)) {
        LineReader reader(line, database.Texts());
        if (reader.Kind() == label)
            Transfer(reader, parts.descriptionPlacements.emplace_back());
        else if (reader.Kind() == symbol)
            Transfer(reader, parts.symbolPlacements.emplace_back());
    }
    return object;
}

std::set<std::string> qv::CollectDrawingsHandedIn(const CGDatabase& database)
{
    std::set<std::string> lines = database.GetJob().drawingsHandedIn;
    std::erase_if(lines, [&](std::string_view line) {
        const MapObject* object = database.FindByIdentifier(line.substr(0, line.find(separator)));
        // A line stays only if its object is still found and either carries an exported change or
        // is accepted. This works on a copy; the job's own set is not touched.
        return !object || (!object->flags.HasAny(AnyExportedChange) && !database.IsAccepted(*object));
    });
    return lines;
}
