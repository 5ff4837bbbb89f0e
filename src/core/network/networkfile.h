// The text file in which the entered data of a network are kept. Sections are named in brackets, rows have their fields
// between commas, in the order of the lists; lines that begin with ";" are comments. A section whose name ends in "_B"
// has mean errors.
//
//     [KIERUNKI_B]
//     ;Numer,Kierunek,Błąd kierunku,Bok,Błąd boku
//     101,,,,
//     102,10.5,0.001,150.25,0.01
//
// The first row of a section of directions is a station, that of a section of traverses begins a traverse. The mean
// height of the terrain has a section of its own, with one number.
#pragma once

#include "core/network/networkmodel.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace qv {

// The first point number that would be read back as something else; nothing when a file can hold all of them.
std::optional<std::string> FindUnwritableNumber(const NetworkModel& model);

// `title`: the first line. Computed points are not written, nor a terrain at sea level.
std::string WriteNetworkData(const NetworkModel& model, std::string_view title);

enum class ConflictAnswer
{
    Replace,
    Keep,
    Stop
};
using ConflictQuestion = std::function<ConflictAnswer(const std::string& question)>;

// How many rows came in, why the reading ended early, and what of the file could not be read.
struct NetworkImport
{
    std::size_t fixedPoints = 0;
    std::size_t directions = 0;
    std::size_t traverses = 0;
    std::size_t angles = 0;
    std::size_t edges = 0;
    std::size_t computedPoints = 0;
    std::size_t withoutList = 0; // observations of a kind that this network does not have
    std::string refusal = {};
    std::string loss = {};

    bool IsEmpty() const;
};

// What stands in the sections of a network, for the reader below. A large file of another kind, chosen by mistake,
// takes its time, which a worker has.
std::string KeepNetworkSections(std::string_view text);

// Adds to what the model holds. Sections that the kind of the network lacks are passed over.
NetworkImport ReadNetworkData(NetworkModel& model, std::string_view text, const ConflictQuestion& ask);

} // namespace qv
