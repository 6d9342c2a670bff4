#include "frames/kernel/invisible_elem.h"

using T = TInvisibleElem;

const TClassInfo T::Info = Published<T>("TInvisibleElem", TComponent::Info,
                                        {
                                            P<&T::Left>("Left").Last(),
                                            P<&T::Top>("Top").Last(),
                                        });
