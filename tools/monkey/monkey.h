// A user without any sense: runs commands, clicks, types and erases at random. Only what a command asks on the map he
// mostly answers, or none would come to its end. The same seed does the same again, as
// far as the worker threads let it.
#pragma once

#include "gui/program/tesseraapp.h"
#include "silencewatch.h"

#include <optional>
#include <random>

class QFileDialog;
class QMenu;

class Monkey : public QObject
{
public:
    // Files to open lie in `files`, and whatever the program saves goes there.
    Monkey(CTesseraApp& program, const QString& files, unsigned seed);

    // One step follows the other from within the event loops of the dialogs that they open.
    void Begin(int steps, const std::filesystem::path& job);
    int StepsLeft() const { return stepsLeft_; }

private:
    void Step();
    void Act();
    void UseMenu(QMenu& menu);
    void UseFileDialog(QFileDialog& dialog);
    void UseWindow(QWidget& window);
    void UseControl(QWidget& control);
    void UseMap();
    void AnswerPick();
    void TypePoint(const QWidget& window, const CQvPoint2& place);
    std::optional<CQvPoint2> AnyPlace();
    void Drag(const QWidget& control);
    void Turn(const QWidget& control);
    void Paste(const QWidget& control);
    void PressShortcut();
    void ChangeSize(QWidget& window);
    void RunCommand();
    void ChangeJobBehindTheWindows();
    void ImportBehindTheWindows();
    void EndSession();
    void Tell(const QString& action);
    const MapObject* AnyObject();

    int Number(int below) { return below <= 1 ? 0 : int(random_() % unsigned(below)); }
    bool Chance(int percent) { return Number(100) < percent; }
    template <typename List>
    auto& Any(List& list)
    {
        return list[typename List::size_type(Number(int(list.size())))];
    }

    CTesseraApp& program_;
    QString files_;
    std::mt19937 random_;
    int stepsLeft_ = 0;
    int step_ = 0;
    QString action_;
    SilenceWatch silenceWatch_;
};
