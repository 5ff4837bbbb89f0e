// What keys mean in every window of the program. Numbers are typed without looking at the screen, so these rules hold
// whatever a window does itself:
//
// - An Enter that brought a question, a message or any other window is used up: nobody else acts on it. One that is
//   held down counts once.
// - Ctrl+Enter presses the button "OK" of a window, whatever that is called there, from every field, list and cell.
// - The letter or the keys of a button press it at once. Usually Qt shows the button pressed for a tenth of a second
//   first, and what is typed meanwhile still goes into the window that is being stored. Like a click they finish the
//   value that is being typed, except those of "Anuluj"; what is typed next replaces it.
// - What is typed first into a window that has just opened replaces the value in its first field, and so it does behind
//   the letter of a label and behind an Enter that computed something.
// - What is typed while a window opens waits for it.
// - In a name that is typed to find it in a closed list, the space is a letter; else it opens the list.
// - A letter with the Alt key is none of a text, also when no button has it.
// - A double click takes a whole number, so that what is typed next replaces all of it.
// - A field that only shows is no stop on the way of the Tab key; a click still gets at its text.
#pragma once

namespace qv {

// Call it once after the application object.
void InstallKeyRules();

} // namespace qv
