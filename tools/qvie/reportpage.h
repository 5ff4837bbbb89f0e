// Shows a report. Nothing in it runs, and it loads nothing but the pictures that lie with it.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QTextBrowser>

#include <filesystem>

class QPrinter;

class ReportPage : public QTextBrowser
{
    Q_OBJECT

public:
    enum class TextSize
    {
        Smallest,
        Small,
        Middle,
        Large,
        Largest
    };

    explicit ReportPage(QWidget* parent = nullptr);

    CQvError Load(const std::filesystem::path& file);
    TextSize GetTextSize() const { return textSize_; }
    void SetTextSize(TextSize size);
    // Does it need the paper's long side?
    bool IsWide() const;
    // Pages that are too wide for the paper are made smaller. Long reports show how far they are and can be stopped.
    CQvError Print(QPrinter& printer) const;

protected:
    QVariant loadResource(int type, const QUrl& address) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void Show(const QString& text);

    std::filesystem::path folder_;
    const qreal usualPointSize_;
    TextSize textSize_ = TextSize::Middle;
};
