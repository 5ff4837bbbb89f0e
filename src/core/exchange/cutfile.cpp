/*
 * Recognises text files by the start of their first line, and lets the user decide about the last
 * object of a file without an end.
 */
#include "core/exchange/cutfile.h"

#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "core/register/programtitle.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

bool qv::IsOfThisProgram(std::string_view text, std::string_view comment)
{
    const std::string head = std::string(comment).append(ProgramName);
    // A text shorter than the head matches if the head begins with it; an empty one would match
    // anything, hence the first test.
    return !text.empty() && text.starts_with(std::string_view(head).substr(0, text.size())); // that may be all of it
}

CQvError qv::CheckLastObject(std::size_t line, OperationHost& host)
{
    const std::string question =
        Format("Plik nie ma zakończenia, więc może być ucięty.\n"
               "Ostatni obiekt (wiersz %i) może być niepełny. Czy wczytać także ten obiekt?"_pl,
               line);
    // Any answer but Yes leaves the object out.
    return host.Ask(question, Choices::YesNo, Answer::No) == Answer::Yes
               ? CQvError()
               : DamagedFile("Plik urywa się w tym obiekcie."_pl);
}
