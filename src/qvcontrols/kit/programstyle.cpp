/*
 * Lays a thin layer over Qt's own style: some sizes follow the height of the application font, and
 * some drawing is changed so that it stays readable, above all on dark windows. Qt calls the
 * overrides when widgets are measured or painted; they change what goes into the base style or
 * what comes out of it, or answer in its place. No state is kept, so font and palette are read
 * afresh at each call.
 */
#include "qvcontrols/kit/programstyle.h"

#include <QApplication>
#include <QFontMetrics>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>

#include <algorithm>

namespace {

// The styles of Qt are drawn for letters of this height, in pixels.
constexpr double usualLetters = 18;
// The least width of a button with text, in pixels, at that letter height.
constexpr double usualButton = 80;

class ProgramStyle : public QProxyStyle
{
public:
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override
    {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, returned);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        const int usual = QProxyStyle::pixelMetric(metric, option, widget);
        // With letters 27 pixels high the factor is 1.5, and an indicator of 16 becomes 24.
        // Smaller letters give a factor below 1, which is raised to 1 so that nothing shrinks
        // below the usual size.
        return GrowsWithLetters(metric) ? int(usual * std::max(1.0, LetterHeight() / usualLetters)) : usual;
    }

    // Buttons of equal width look calm in a row; the styles know that width for usual letters only.
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override
    {
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        // Letters of 27 pixels give at least 120. A longer text keeps its greater width, and a
        // button with only an icon stays as narrow as the style makes it.
        if (type == CT_PushButton && button && !button->text.isEmpty())
            size.setWidth(std::max(size.width(), int(usualButton * LetterHeight() / usualLetters)));
        return size;
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        if (element == PE_PanelLineEdit && option->state.testFlag(State_ReadOnly)) {
            DrawResult(option, painter, widget);
            return;
        }
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        const bool isBox = element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton;
        // On a light window the style's own outline is enough; on a dark one a half transparent
        // edge in the text colour is laid over it.
        if (!isBox || option->palette.color(QPalette::Window).lightness() >= 128)
            return;
        painter->save();
        QColor edge = option->palette.color(QPalette::WindowText);
        edge.setAlphaF(0.5F);
        painter->setPen(edge);
        painter->setBrush(Qt::NoBrush);
        // Half a pixel inwards, the middle of the thin pen falls on the middle of the pixels, so
        // the edge is sharp and stays inside the rectangle.
        const QRectF box = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
        if (element == PE_IndicatorCheckBox) {
            painter->drawRect(box);
        } else {
            painter->setRenderHint(QPainter::Antialiasing);
            painter->drawEllipse(box);
        }
        painter->restore();
    }

    // On the full colour of a chosen entry its icon could not be seen.
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const auto* entry = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (element != CE_MenuItem || !entry) {
            QProxyStyle::drawControl(element, option, painter, widget);
            return;
        }
        QStyleOptionMenuItem pale(*entry);
        pale.palette.setColor(QPalette::Highlight, Mixed(entry->palette.color(QPalette::Base),
                                                         entry->palette.color(QPalette::Highlight), 0.25F));
        // The ground is now three quarters Base, so the usual text colour is the one that
        // contrasts with it.
        pale.palette.setColor(QPalette::HighlightedText, entry->palette.color(QPalette::Text));
        QProxyStyle::drawControl(element, &pale, painter, widget);
    }

    // Qt's own grey outshines the colours of usable icons on a dark window.
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const override
    {
        if (mode != QIcon::Disabled)
            return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
        QPixmap faint(pixmap.size());
        faint.setDevicePixelRatio(pixmap.devicePixelRatio());
        // A new pixmap has undefined content, so it must be cleared before anything half
        // transparent is painted on it.
        faint.fill(Qt::transparent);
        // This format has 32 bits for each pixel, as the cast to QRgb needs, and colours not
        // multiplied by alpha, so the grey of soft edges comes out right.
        QImage grey = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
        for (int y = 0; y < grey.height(); ++y)
            for (auto *pixel = reinterpret_cast<QRgb*>(grey.scanLine(y)), *end = pixel + grey.width(); pixel != end;
                 ++pixel)
                *pixel = qRgba(qGray(*pixel), qGray(*pixel), qGray(*pixel), qAlpha(*pixel));
        QPainter painter(&faint);
        painter.setOpacity(0.5);
        painter.drawImage(QPointF(), grey);
        return faint;
    }

private:
    // A value that only shows lies on the ground of the window, so that the fields to fill in stand out.
    void DrawResult(const QStyleOption* option, QPainter* painter, const QWidget* widget) const
    {
        const auto* field = qstyleoption_cast<const QStyleOptionFrame*>(option);
        QStyleOptionFrame flat = field ? *field : QStyleOptionFrame();
        flat.palette.setBrush(QPalette::Base, flat.palette.brush(QPalette::Window));
        // The call names the base class on purpose: the option still says read-only, so the
        // override would come back here without end. An option that is no frame is passed on
        // unchanged.
        QProxyStyle::drawPrimitive(PE_PanelLineEdit, field ? &flat : option, painter, widget);
    }

    static QColor Mixed(const QColor& ground, const QColor& colour, float share)
    {
        // A share of 0 gives the ground and 1 the colour; from 0.2 to 1.0 with 0.25 it gives 0.4.
        const auto mix = [share](float from, float to) { return from + share * (to - from); };
        return QColor::fromRgbF(mix(ground.redF(), colour.redF()), mix(ground.greenF(), colour.greenF()),
                                mix(ground.blueF(), colour.blueF()));
    }

    static int LetterHeight() { return QFontMetrics(QApplication::font()).height(); }

    static bool GrowsWithLetters(PixelMetric metric)
    {
        // Metrics that are not listed, such as frame widths, keep the value of the base style.
        switch (metric) {
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
        case PM_LayoutLeftMargin:
        case PM_LayoutTopMargin:
        case PM_LayoutRightMargin:
        case PM_LayoutBottomMargin:
        case PM_LayoutHorizontalSpacing:
        case PM_LayoutVerticalSpacing:
        case PM_SmallIconSize:
            return true;
        default:
            return false;
        }
    }
};

} // namespace

void qv::InstallStyle()
{
    // The application takes ownership of the style and deletes it.
    QApplication::setStyle(new ProgramStyle);
}
