// A result belongs to the input that it was made from: what was typed into its window, and objects of the map. Whatever
// changes one of them makes the result old, and an old one is neither stored nor printed without a question:
//
//     input_.Computed(parcels);                                   // a new result
//     connect(&input_, &qv::ResultInput::becameOld, this, ...);   // to show it
//     if (input_.IsOld() && !qv::MayUseOldResult(u"Czy zapisać wyniki?"_s)) return;
#pragma once

#include "gui/shell/tesseradoc.h"

#include <QObject>

#include <functional>
#include <span>
#include <unordered_map>

namespace qv {

class ResultInput : public QObject
{
    Q_OBJECT

public:
    using Belongs = std::function<bool(const MapObject& object)>;

    explicit ResultInput(const CTesseraDoc& document, QObject* parent = nullptr);

    // Other objects that come to the map and `belong` would have gone into the result, too.
    void Computed(std::span<const OBJHANDLE> objects, Belongs belongs = {});
    void Changed(); // something that was typed or chosen
    bool IsOld() const { return isOld_; }

signals:
    void becameOld();

private:
    void Follow(const ChangeNotice& notice);
    bool IsOther(OBJHANDLE object) const;
    bool Concerns(OBJHANDLE object) const;
    std::size_t StateOf(OBJHANDLE object) const;

    const CTesseraDoc& document_;
    std::unordered_map<OBJHANDLE, std::size_t> states_;
    Belongs belongs_;
    bool isOld_ = false;
};

// "Nie" is the default. `question` says what shall be done with the result.
bool MayUseOldResult(const QString& question);

} // namespace qv
