// Takes one point out of the lines and areas that run through it.
#pragma once

#include "gui/editing/points/boundarydlg.h"

class CRemovePointDlg : public BoundaryDlg
{
    Q_OBJECT

public:
    // `left` objects run through the point, too, but cannot do without it.
    CRemovePointDlg(qv::Workplace& place, OBJHANDLE point, std::vector<OBJHANDLE> objects, std::size_t left);

protected:
    CQvError Apply() override;

private:
    const OBJHANDLE point_;
};
