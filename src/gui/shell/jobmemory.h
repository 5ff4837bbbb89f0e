// What windows keep for as long as one job is open. The next job gets an empty one, so no window has to forget
// anything:
//
//     struct PrintedArea { CQvRect window; };       // a type of its own for each thing that is kept
//     CQvRect& window = document.OfJob<PrintedArea>().window;
#pragma once

#include <any>
#include <map>
#include <typeindex>

namespace qv {

class JobMemory
{
public:
    template <typename Kept>
    Kept& Of()
    {
        std::any& kept = kept_[typeid(Kept)];
        if (!kept.has_value())
            kept.emplace<Kept>();
        return *std::any_cast<Kept>(&kept);
    }

private:
    std::map<std::type_index, std::any> kept_;
};

} // namespace qv
