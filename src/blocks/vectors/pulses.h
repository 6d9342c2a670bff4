// Vectors that time and count the changes of a contact.
#pragma once

#include "engine/field_vector.h"

// The length of the last pulse; 0 while one lasts.
struct TPulse : TInput<TBool> {
    qint32 TOnV = 0;

    TTickTimer Length;
    TBool Last;
};
class TFBTOn final : public TFBVector<TFBTOn, TPulse> {
public:
    static TVectorDesc Describe();
    void Start() override;
    void Serve() override;
    void ServeElement(TPulse& e);

private:
    TTickTimer sampled;  // at most once a tick
};

// How often the contact went on and off.
struct TCounted : TInput<TBool> {
    qint32 nON = 0, nOFF = 0;

    TBool Last;
};
class TFBCnt2 final : public TFBVector<TFBCnt2, TCounted> {
public:
    static TVectorDesc Describe();
    void Start() override;
    void ServeElement(TCounted& e);
};
