/*
 * Turns the outcome of the approximate coordinates into advice in Polish. AssessNetwork joins the
 * parts in a set order: the number of unchecked points, a judgement of the deviations, and then
 * either what is still undetermined or the go-ahead for the rigorous adjustment. The helpers
 * return plain text and keep no state. Positions and deviations refer to points by their index in
 * the same network, so both arguments must belong together.
 */
#include "qvcommon/survey/networkassessment.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace qv {

namespace {

using Kind = QvNetworkDeviation::Kind;

std::string OfMissingPoints(const QvNetwork& network, const QvPoints2& positions)
{
    constexpr std::size_t mostNames = 30;
    std::string names;
    std::size_t count = 0;
    // The count goes on past the limit while the names stop. With 31 missing points the text says
    // 31, lists 30 names and ends with dots. Positions must be in the order of the network's
    // points.
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (positions[i].IsNull() && ++count <= mostNames)
            names += (names.empty() ? "" : ", ") + network.points[i].name;
    if (count > mostNames)
        names += ", ...";
    return Format(
        " Nie wyznaczono współrzędnych punktów (%i):\n %s\n Uzupełnij obserwacje lub podaj współrzędne przybliżone.\n"_pl,
        count, names);
}

std::string OfUndecidedPoints(const QvNetwork& network, const std::vector<QvTwoPlaces>& undecided)
{
    std::string text;
    for (const auto& [point, places] : undecided)
        text += Format(" Do obserwacji punktu %s pasują dwa położenia:\n"
                       " X = %.2lf, Y = %.2lf albo X = %.2lf, Y = %.2lf.\n"_pl,
                       network.points[point].name, places[0].x, places[0].y, places[1].x, places[1].y);
    return text;
}

std::string OfLargeDeviation(std::string_view largest, std::string_view suspect)
{
    // An empty suspect means that no particular point is blamed, and the choice of advice below
    // depends on it. The same holds in OfSmallDeviation.
    std::string text = Format(" Największą odchyłkę wykazuje punkt nr: %s\n"_pl, largest);
    if (!suspect.empty())
        return text + Format(" ale sprawdź obserwacje w okolicy punktu: %s\n"
                             " lub sprawdź poprawność występowania tego numeru w sieci.\n"
                             " Możesz na próbę dokonać wyrównania ścisłego.\n"_pl,
                             suspect);
    return text + " jednak nie musi być to wynikiem błędu grubego lecz uproszczenia\n"
                  " programowego wobec skomplikowanej lokalnie geometrii sieci.\n"
                  " Dlatego próbuj wyrównania ścisłego. Jeśli to nie poskutkuje,\n"
                  " możesz stosować inne środki, np. założenie przybliżonych długości\n"
                  " bardzo długich celowych i ich wpisanie ze znakiem ( - ).\n"_pl;
}

std::string OfSmallDeviation(std::string_view largest, std::string_view suspect)
{
    if (!suspect.empty())
        return Format(" Prawdopodobny błąd gruby w otoczeniu punktu: %s\n"
                      " (możliwe też lokalne osłabienie konstrukcji sieci).\n"
                      " Wyrównanie ścisłe powinno być w zasadzie skuteczne\n"
                      " a uzyskane wyniki (poprawki do obserwacji i błędy średnie)\n"
                      " powinny ukazać ewentualne przyczyny zakłóceń.\n"_pl,
                      suspect);
    return Format(" Słaba wyznaczalność sieci w otoczeniu punktu: %s\n"
                  " lub założone programowo uproszczenie geometrii sieci.\n"
                  " Wyrównanie ścisłe powinno być jednak skuteczne (zbieżne).\n"
                  " Wyniki mogą okazać się poprawne (czego życzę) ale mogą też\n"
                  " ujawnić istotne błędy obserwacji.\n"_pl,
                  largest);
}

std::string OfDeviations(const QvNetwork& network, const std::vector<QvNetworkDeviation>& deviations)
{
    const auto isDeviation = [](const QvNetworkDeviation& deviation) { return deviation.kind != Kind::Unchecked; };
    // The order of the list matters: the kind of the first checked entry decides whether a suspect
    // is named, whatever its size. An Unjustified entry behind one of another checked kind names
    // nobody.
    const auto first = std::ranges::find_if(deviations, isDeviation);
    // An empty list, or one with unchecked entries alone, gives no text.
    if (first == deviations.end())
        return {};
    // Unchecked entries rank as -1, so their own value plays no part in the search for the
    // largest.
    const auto size = [&](const QvNetworkDeviation& deviation) {
        return isDeviation(deviation) ? deviation.value : -1;
    };
    // The list is not empty here, so the iterator can be dereferenced. Of equal deviations the
    // first counts.
    const QvNetworkDeviation& largest = *std::ranges::max_element(deviations, {}, size);
    const std::string suspect = first->kind == Kind::Unjustified ? network.points[first->point].name : std::string();
    constexpr double large = 30;
    const std::string& name = network.points[largest.point].name;
    // Exactly 30 still counts as small. The largest deviation and the suspect may belong to
    // different points, and both names go along.
    return largest.value > large ? OfLargeDeviation(name, suspect) : OfSmallDeviation(name, suspect);
}

} // namespace

std::string AssessNetwork(const QvNetwork& network, const QvApproximateCoordinates& result)
{
    std::string text;
    // The sentence is left out when the count is zero.
    if (const auto unchecked = std::ranges::count(result.deviations, Kind::Unchecked, &QvNetworkDeviation::kind))
        text += Format(" W sieci jest %i punktów bez kontroli.\n"_pl, unchecked);
    text += OfDeviations(network, result.deviations);
    // Missing positions take precedence over isClean, so the go-ahead cannot appear while a point
    // lacks coordinates. A complete result that is not clean gets no further sentence here.
    if (!result.AreComplete())
        text += OfMissingPoints(network, result.positions) + OfUndecidedPoints(network, result.undecided);
    else if (result.isClean)
        text += " Na tym etapie nie stwierdzono istnienia błędów grubych.\n"
                " Możesz teraz realizować wyrównanie ścisłe sieci.\n"_pl;
    return text;
}

} // namespace qv
