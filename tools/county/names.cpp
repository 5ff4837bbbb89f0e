/*
 * Supplies names for streets and villages. Side streets draw at random from a list that shrinks
 * with each draw, while a village name follows from its number alone.
 */
#include "names.h"

#include "qvcommon/text/codepage.h"

StreetNames::StreetNames(Random& random)
    : random_(random), left_{"Lipowa",    "Szkolna",      "Ogrodowa",  "Polna"_pl,    "Łąkowa"_pl,    "Spokojna",
                             "Kwiatowa",  "Słoneczna"_pl, "Krótka"_pl, "Brzozowa",    "Jaśminowa"_pl, "Akacjowa",
                             "Zielona",   "Wiśniowa"_pl,  "Klonowa",   "Sosnowa",     "Młyńska"_pl,   "Strażacka"_pl,
                             "Sportowa",  "Leśna"_pl,     "Różana"_pl, "Mickiewicza", "Kopernika",    "Świerkowa"_pl,
                             "Jesionowa", "Nowa",         "Wiosenna",  "Dębowa"_pl,   "Sadowa",       "Pogodna"}
{
}

// None of these is in the list for Next, so a side street cannot repeat the main road.
std::string StreetNames::MainRoad()
{
    static const std::string names[] = {"Wzorcowska", "Główna"_pl, "Kościelna"_pl, "Wiejska", "Przykładowska"_pl};
    return random_.Of(names);
}

// Good for 30 calls on one object; the list must not be empty.
std::string StreetNames::Next()
{
    const auto chosen = left_.begin() + random_.Below(static_cast<int>(left_.size()));
    std::string name = std::move(*chosen);
    left_.erase(chosen);
    return name;
}

std::string VillageName(int number)
{
    static const std::string firsts[] = {"Lipowa",   "Zielona", "Stara",   "Nowa",     "Jasna", "Dolna",
                                         "Górna"_pl, "Sucha",   "Mała"_pl, "Biała"_pl, "Wielka"};
    static const std::string seconds[] = {"Dolina", "Wola",  "Poręba"_pl, "Góra"_pl, "Kępa"_pl,  "Dąbrowa"_pl, "Struga",
                                          "Huta",   "Osada", "Łąka"_pl,   "Ruda",    "Brzezina", "Olszyna"};
    const std::size_t index = static_cast<std::size_t>(number);
    const std::size_t firstCount = std::size(firsts), all = firstCount * std::size(seconds);
    // The first word changes with each number, the second after every 11: 12 gives Zielona Wola.
    // After 143 pairs a figure is added, so 143 is Lipowa Dolina 2. The number must not be
    // negative.
    std::string name = firsts[index % firstCount] + " " + seconds[index / firstCount % std::size(seconds)];
    if (index >= all)
        name += " " + std::to_string(index / all + 1);
    return name;
}
