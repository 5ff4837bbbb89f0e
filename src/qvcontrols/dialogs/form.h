// Lays out a window as rows of labels and fields, framed groups and a row of buttons, without positions.
//
//     qv::Form form(this);
//     form.Row(u"&Nazwa:"_s, Make<QLineEdit>("name"));
//     qv::Form frame = form.Group(u"Ramka"_s);
//     frame.Row(u"&Kolor:"_s, colour, chooseColour);     // several controls side by side
//     form.Buttons({MakeOk(), MakeCancel()});
#pragma once

#include <QList>
#include <QString>

class QAbstractButton;
class QFormLayout;
class QLabel;
class QWidget;

namespace qv {

class Form
{
public:
    // Gives the window (or the page of a tab widget) its layout.
    explicit Form(QWidget* window);

    // The letter behind "&" in the label leads to the first of the controls. Buttons beside a field are choices for it:
    // see SetChoiceFor.
    template <typename... Controls>
    void Row(const QString& label, QWidget* first, Controls*... more)
    {
        AddRow(label, {first, more...});
    }
    // Controls over the whole width.
    template <typename... Controls>
    void Row(QWidget* first, Controls*... more)
    {
        AddRow({first, more...});
    }
    // A sentence that explains; long ones are wrapped.
    QLabel* Text(const QString& text);
    Form Group(const QString& title);
    // Parts that stand side by side, each with rows of its own.
    QList<Form> Columns(int count);
    // At the lower right, in the given order. The row has the name "buttons".
    void Buttons(const QList<QAbstractButton*>& buttons);

private:
    void AddRow(const QString& label, const QList<QWidget*>& controls);
    void AddRow(const QList<QWidget*>& controls);

    QWidget* window_;
    QFormLayout* rows_;
};

} // namespace qv
