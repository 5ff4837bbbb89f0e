// Buttons that show a colour and let the user choose another one.
#pragma once

#include "qvcommon/base/colour.h"

#include <QPushButton>

#include <utility>

// A swatch. A click opens the choice of a colour.
class CQvColorButton : public QPushButton
{
    Q_OBJECT

public:
    struct Options
    {
        // The red, green and blue values stand on the colour.
        bool showValues = false;
        bool flat = false;
        bool offerLayer = false;
    };

    explicit CQvColorButton(QWidget* parent = nullptr) : CQvColorButton(Options(), parent) {}
    explicit CQvColorButton(const Options& options, QWidget* parent = nullptr);

    void SetButtonColor(qv::Colour colour);
    qv::Colour GetButtonColor() const { return colour_; }
    // Returns the colour that the button has afterwards.
    qv::Colour StartDlg4ChngColor();

    QSize sizeHint() const override;

signals:
    // Only choices of the user are told.
    void colourChosen(qv::Colour colour);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Options options_;
    qv::Colour colour_ = qv::InheritedColour;
};

// A button with a text and a small colour square in front of it, to do two things with one button.
class CQvExtColorButton : public QPushButton
{
    Q_OBJECT

public:
    explicit CQvExtColorButton(const QString& text = {}, QWidget* parent = nullptr);

    void SetButtonColor(qv::Colour colour);
    qv::Colour GetButtonColor() const { return colour_; }
    qv::Colour StartDlg4ChngColor();
    // Tells once whether the last click fell on the square.
    bool IsColorRectSelected() { return std::exchange(squareClicked_, false); }

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    qv::Colour colour_ = qv::InheritedColour;
    bool squareClicked_ = false;
};
