// The words of batch files that reader and writer share.
#pragma once

#include "qvcommon/text/codepage.h"

#include <string_view>

namespace qv::batchkey {

inline constexpr std::string_view Letters = "_PL_ZNAKI";
inline constexpr std::string_view Ucs = "_UKŁAD"_pl;
inline constexpr std::string_view Scale = "_SKALA";
inline constexpr std::string_view Unit = "_JEDNOSTKA_EW";
inline constexpr std::string_view Precinct = "_OBRĘB"_pl;
inline constexpr std::string_view Sheet = "_ARKUSZ_EW";
inline constexpr std::string_view View = "_PARAMETRY";
inline constexpr std::string_view Separator = "_SEPARATOR";
inline constexpr std::string_view Tolerance = "_PRECYZJA";
inline constexpr std::string_view Points = "_PUNKTY";
inline constexpr std::string_view Persons = "_OSOBY";
inline constexpr std::string_view Object = "_OBIEKT";
inline constexpr std::string_view End = "_KONIEC";

// A remark in the head of our own files: how many parts follow. A file cut off between two of them looks whole.
inline constexpr std::string_view PartCount = "# LICZBA GRUP: ";

// Fields of a point line, and the column that tells what begins at the vertex.
inline constexpr std::string_view PlaceFields[] = {"_s.Arkusz_ewidencyjny.n", "_s.Obręb.n"_pl,
                                                   "_s.Jednostka_ewidencyjna.n"};
inline constexpr std::string_view VertexType = "_type";

// Letters of that column.
inline constexpr char Gap = '*';
inline constexpr char Primary = 'P';
inline constexpr char Visible = 'W';
inline constexpr char Only = 'Z'; // visible, and there is no primary outline
inline constexpr char ArcStart = *"Ł"_pl;
inline constexpr char FirstEdge = '1';
inline constexpr char SecondEdge = '2';

} // namespace qv::batchkey
