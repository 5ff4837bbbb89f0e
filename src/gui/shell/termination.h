// Tells when the system wants the program to end at once: at the end of a session without a session manager, when the
// machine is shut down, or by hand.
#pragma once

#include <QObject>

namespace qv {

class Termination : public QObject
{
    Q_OBJECT

public:
    explicit Termination(QObject* parent);
    ~Termination() override;

signals:
    void requested();
};

} // namespace qv
