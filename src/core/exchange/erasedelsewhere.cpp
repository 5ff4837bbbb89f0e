#include "core/exchange/erasedelsewhere.h"

#include "core/database/erasedobjects.h"
#include "core/operationhost.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

qv::ErasedElsewhere::ErasedElsewhere(const CGDatabase& database, OperationHost& host, ReadingLog& log)
    : database_(database), host_(host), log_(log), erasedHere_(CollectErased(database))
{
}

bool qv::ErasedElsewhere::WasErasedHere(const MapObject& received) const
{
    return std::ranges::binary_search(erasedHere_, received.ValueOf(SystemField::Identifier));
}

bool qv::ErasedElsewhere::ComesBack(const MapObject& received)
{
    if (!comeBack_)
        comeBack_ = host_.Ask(Format("Plik zawiera obiekty, które usunięto na stałe z tej roboty, na przykład: %s.\n"
                                     "Czy wczytać je ponownie?"_pl,
                                     NameOf(received)),
                              Choices::YesNo, Answer::No) == Answer::Yes;
    log_.Add(Format(*comeBack_ ? "Wczytano ponownie obiekt usunięty na stałe z tej roboty: %s (%s)."_pl
                               : "Pominięto obiekt usunięty na stałe z tej roboty: %s (%s)."_pl,
                    NameOf(received), received.ValueOf(SystemField::Identifier)));
    return *comeBack_;
}

void qv::ErasedElsewhere::TellOfErasedThere(const std::vector<std::string_view>& identifiers)
{
    for (const std::string_view identifier : identifiers)
        if (const MapObject* object = database_.FindByIdentifier(identifier)) {
            stillHere_.push_back(NameOf(*object));
            log_.Add(Format("Inny wykonawca usunął na stałe obiekt, który pozostał w tej robocie: %s (%s)."_pl,
                            stillHere_.back(), identifier));
        }
}

std::string qv::ErasedElsewhere::NameOf(const MapObject& object) const
{
    return Format("%s %s", object.code->name, database_.GetObjectName(object));
}
