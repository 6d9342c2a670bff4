// What the forms of a basin and of its complex share: which level sees which page, and how a refused tuning is told.
#pragma once

#include "forms/core/fb_props.h"

class TSlurryProps : public TFbProps {
protected:
    explicit TSlurryProps(const QString& refusal) : refusal(refusal) {}
    void Build() override;
    void CommitPages(bool checking) override;

private:
    const QString refusal;  // stands before the reason
};
