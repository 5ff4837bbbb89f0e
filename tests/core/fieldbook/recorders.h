// A day in the field as every recorder writes it, in the form that the instruments' own files have.
#pragma once

#include <ostream>
#include <span>
#include <string>
#include <vector>

struct Sighting
{
    std::string number;
    bool isReference;
    double direction; // grads, as the circle shows it
    double zenith;
    double slope;
    double target; // height of the reflector
};

struct Station
{
    std::string number;
    double x, y, h;
    double instrument; // height
    std::vector<Sighting> sightings;
};

using FieldDay = std::vector<Station>;

struct Recorder
{
    const char* name;
    int format;
    std::string (*write)(const FieldDay&);
};

std::span<const Recorder> Recorders();

inline void PrintTo(const Recorder& recorder, std::ostream* out)
{
    *out << recorder.name;
}
