/*
 * Loads two sets of icons once, for present and for removed objects, and picks from them by the
 * type and flags of an object's code.
 */
#include "gui/shell/services/kindicons.h"

using namespace Qt::StringLiterals;

namespace qv {

KindIcons::KindIcons()
{
    // The order must follow the enum Picture, whose values index both icon arrays.
    static constexpr std::array<QLatin1StringView, Count> names = {"point"_L1, "line"_L1, "edges"_L1, "line-edges"_L1,
                                                                   "area"_L1,  "info"_L1, "text"_L1};
    for (std::size_t i = 0; i < names.size(); ++i) {
        active_[i] = QIcon(u":/icons/kind-%1.svg"_s.arg(names[i]));
        removed_[i] = QIcon(u":/icons/kind-%1-removed.svg"_s.arg(names[i]));
    }
}

QIcon KindIcons::Get(const MapObject& object) const
{
    // PictureOf reads the code through a reference, so objects without a kind must leave before it
    // is dereferenced.
    if (object.Kind() == ObjectKind::None)
        return {};
    return (object.active ? active_ : removed_)[PictureOf(*object.code)];
}

KindIcons::Picture KindIcons::PictureOf(const CODESTC& code)
{
    switch (code.type) {
    case CodeType::Line:
        // Without an edge flag the line is plain. With one, a plain flag beside it gives
        // LineWithEdges, and edge flags alone give Edges.
        if (!code.flags.HasAny(CodeFlag::EdgesPrimary | CodeFlag::EdgesVisible))
            return Line;
        return code.flags.HasAny(CodeFlag::PlainPrimary | CodeFlag::PlainVisible) ? LineWithEdges : Edges;
    case CodeType::Area:
        return Area;
    case CodeType::Info:
        return Info;
    case CodeType::Text:
        return Text;
    default:
        return Point;
    }
}

} // namespace qv
