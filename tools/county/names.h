// Polish names that sound right on a map; places and people are invented.
#pragma once

#include "random.h"

#include <string>
#include <vector>

class StreetNames
{
public:
    explicit StreetNames(Random& random);

    std::string MainRoad();
    std::string Next(); // never the same one twice

private:
    Random& random_;
    std::vector<std::string> left_;
};

std::string VillageName(int number);
