// Field vectors (extenders): for each field of another block that is its input, the vector holds a group of own fields
// and grafts them onto that block, which then shows and archives them as its own.
#pragma once

#include "engine/fb.h"

class TFBVect : public TFBType<TFBVect, TFB> {
public:
    static TTypeDesc Describe() { return {{fkVector, 0}}; }
    virtual int FieldOfKey(quint32 key) const = 0;        // first own field of the element with that key
    virtual void DetachKey(TFB& host, quint32 key) = 0;   // the host is going
    virtual bool VectorToHostAddr(TFBAddr& a) const = 0;  // a field of the vector as the field of its host
};

// The vector behind a GlobalId; nil when it is gone or something else stands there.
TFBVect* FieldVectorOf(const TProject& project, int id);
