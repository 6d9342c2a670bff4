#include "screenwright/questions.h"

#include "base/format.h"

bool OfferToSave(TAskKind kind, const QString& question, const std::function<bool()>& save) {
    const TAnswer answer = Ask(kind, question, anYes | anNo | anCancel);
    return answer == anYes ? save() : answer == anNo;
}

bool MayReplaceFileOfOthers(const QString& file) {
    return Ask(akWarning, Format(u"Файл %s изменён другой программой.\nЗаменить его?", file), anYes | anNo) == anYes;
}

bool MayReplaceFile(const QString& file) {
    return Ask(akWarning, Format(u"Файл %s уже существует.\nЗаменить его?", file), anYes | anNo) == anYes;
}
