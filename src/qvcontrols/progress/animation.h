// Small moving pictures for work whose length nobody can foresee.
#pragma once

#include <QElapsedTimer>
#include <QMovie>
#include <QTimer>
#include <QWidget>

#include <memory>

namespace qv {

enum class Motion
{
    None,
    WaitForServer = 1,
    Exchange = 2,
    Download = 3,
    Search = 4
};

class Animation : public QWidget
{
    Q_OBJECT

public:
    explicit Animation(QWidget* parent = nullptr);

    void Play(Motion motion);
    // A clip from a file or from the program's resources; without a name nothing is shown.
    void Play(const QString& clip);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    Motion motion_ = Motion::None;
    std::unique_ptr<QMovie> clip_;
    QTimer timer_;
    QElapsedTimer clock_;
};

} // namespace qv
