#include "frames/kernel/invisible_elem.h"

const TClassInfo TInvisibleElem::Info = Published<TInvisibleElem>("TInvisibleElem", TComponent::Info,
                                                                  {
                                                                      P<&TInvisibleElem::Left>("Left").Last(),
                                                                      P<&TInvisibleElem::Top>("Top").Last(),
                                                                  });

const TClassInfo TPopupMenu::Info = Published<TPopupMenu>("TPopupMenu", TInvisibleElem::Info, {});
