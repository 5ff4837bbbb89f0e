/*
 * Describes, for five kinds of row, which members they have, of what kind these are and what
 * lists, dialogs and data files call them. The tables are function-local statics, built on first
 * use and constant from then on, so the returned spans stay valid while the program runs. Generic
 * code such as VisitNumbers walks a table and reaches the values through the member pointers, so
 * it meets them in the order of the entries.
 */
#include "core/network/observations.h"

#include "qvcommon/text/codepage.h"

#include <array>

namespace qv {

namespace {

using enum NetworkValue;

// Directions and traverses differ here just in the texts for the angle. The table keeps these as
// views, so a caller must pass text that outlives it, as literals do.
template <typename Row>
std::array<NetworkField<Row>, 5> SightFields(std::string_view angle, std::string_view error, std::string_view label,
                                             std::string_view inFile, std::string_view errorInFile)
{
    return {{{&Row::number, Number, false, "Nr", "&Numer:", "Numer"},
             {&Row::angle, Grads, false, angle, label, inFile},
             {&Row::angleError, Grads, true, error, "&Błąd [g]:"_pl, errorInFile},
             {&Row::length, Metres, false, "D [m]", "Dłu&g. boku [m]:"_pl, "Bok"},
             {&Row::lengthError, Metres, true, "mD [m]", "&Błąd [m]:"_pl, "Błąd boku"_pl}}};
}

} // namespace

template <>
std::span<const NetworkField<CONSTPNT_STC>> FieldsOf<CONSTPNT_STC>()
{
    // The code has a kind of its own, so VisitNumbers passes over it and visits only the number.
    static const std::array<NetworkField<CONSTPNT_STC>, 4> fields{
        {{&CONSTPNT_STC::code, Code, false, "Kod", "K&od:", "Kod"},
         {&CONSTPNT_STC::number, Number, false, "Nr", "&Numer:", "Numer"},
         {&CONSTPNT_STC::x, Metres, false, "X", "&X:", "X"},
         {&CONSTPNT_STC::y, Metres, false, "Y", "&Y:", "Y"}}};
    return fields;
}

template <>
std::span<const NetworkField<DIRECTIONDATA_STC>> FieldsOf<DIRECTIONDATA_STC>()
{
    static const auto fields =
        SightFields<DIRECTIONDATA_STC>("Kierunek [g]", "mKier [g]", "&Kierunek [g]:", "Kierunek", "Błąd kierunku"_pl);
    return fields;
}

template <>
std::span<const NetworkField<SEQUENCEDATA_STC>> FieldsOf<SEQUENCEDATA_STC>()
{
    // The lambda fills in the hints before the table becomes const, and runs once.
    static const auto fields = [] {
        auto sight = SightFields<SEQUENCEDATA_STC>("Kąt [g]"_pl, "mK [g]", "&Kąt [g]:"_pl, "Kąt"_pl, "Błąd kąta"_pl);
        // An error has the same kind as its value, so isError must be tested, too, or both would
        // get the hint.
        for (auto& field : sight)
            if (field.kind == Grads && !field.isError)
                field.hint = "lewy";
            else if (field.kind == Metres && !field.isError)
                field.hint = "od poprzedniego";
        return sight;
    }();
    return fields;
}

template <>
std::span<const NetworkField<ANGLEDATA_STC>> FieldsOf<ANGLEDATA_STC>()
{
    using Row = ANGLEDATA_STC;
    // Each length follows the second of the points that it joins; VisitNumbers meets left, centre,
    // then right.
    static const std::array<NetworkField<Row>, 9> fields{
        {{&Row::left, Number, false, "Nr (L)", "Numer punktu L:", "Numer(L)"},
         {&Row::centre, Number, false, "Nr (C)", "Numer punktu C:", "Numer(C)"},
         {&Row::lengthLC, Metres, false, "D (LC) [m]", "Dłu&g. boku LC [m]:"_pl, "Bok(LC)"},
         {&Row::lengthLCError, Metres, true, "mD (LC) [m]", "&Błąd [m]:"_pl, "Błąd boku(LC)"_pl},
         {&Row::right, Number, false, "Nr (P)", "Numer punktu P:", "Numer(P)"},
         {&Row::lengthCP, Metres, false, "D (CP) [m]", "Dłu&g. boku CP [m]:"_pl, "Bok(CP)"},
         {&Row::lengthCPError, Metres, true, "mD (CP) [m]", "&Błąd [m]:"_pl, "Błąd boku(CP)"_pl},
         {&Row::angle, Grads, false, "Kąt [g]"_pl, "&Kąt [g]:"_pl, "Kąt"_pl},
         {&Row::angleError, Grads, true, "mK [g]", "&Błąd [g]:"_pl, "Błąd kąta"_pl}}};
    return fields;
}

template <>
std::span<const NetworkField<EDGEDATA_STC>> FieldsOf<EDGEDATA_STC>()
{
    using Row = EDGEDATA_STC;
    // VisitNumbers calls its visitor twice for such a row, with from before to.
    static const std::array<NetworkField<Row>, 6> fields{
        {{&Row::from, Number, false, "Nr (P)", "Numer punktu &P:", "Numer(P)"},
         {&Row::to, Number, false, "Nr (K)", "Numer punktu K:", "Numer(K)"},
         {&Row::azimuth, Grads, false, "Azymut [g]", "&Azymut [g]:", "Azymut"},
         {&Row::azimuthError, Grads, true, "mA [g]", "&Błąd [g]:"_pl, "Błąd azymutu"_pl},
         {&Row::length, Metres, false, "D [m]", "&Dług. boku [m]:"_pl, "Bok"},
         {&Row::lengthError, Metres, true, "mD [m]", "&Błąd [m]:"_pl, "Błąd boku"_pl}}};
    return fields;
}

} // namespace qv
