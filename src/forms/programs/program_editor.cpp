#include "forms/programs/program_editor.h"

#include "engine/level.h"
#include "forms/programs/calc_frame.h"
#include "st/calc_host.h"
#include "st/language.h"

std::function<void(QWidget& editor)> StructureChangeHook;

TProgramEditor::TProgramEditor(TPlantAccess& access, TFBDraft& draft)
    : access(access),
      draft(draft),
      frame(new TCalcFrame(access, draft.FB, IsSFCStep(draft.FB) || IsSTCalcFB(draft.FB))) {
    setFocusProxy(frame);
}

void TProgramEditor::StructureChanged() {
    if (StructureChangeHook) StructureChangeHook(*this);
}

// From the live block: a copy of an instance does not know its template's program.
void TProgramEditor::Load() {
    frame->Load(*draft.FB.GetCalc());
    UpdateState();
}

void TProgramEditor::UpdateState() {
    frame->UpdateState();
}

bool TProgramEditor::IsEdited() const {
    return frame->IsEdited();
}

bool TProgramEditor::EditsAllowed() const {
    return !frame->IsEdited() || !frame->IsReadOnly();
}

void TProgramEditor::WriteTo(TFB& fb) const {
    if (frame->IsEdited()) frame->Store(*fb.GetCalc());
}

TFBPtr TProgramEditor::EditedCopy() const {
    const auto locked = access.Lock();
    TFBPtr copy = draft.EditFB().MakeWorkingCopy();
    WriteTo(*copy);
    return copy;
}

// A program that a fault has switched off comes back by an apply, even without an edit. One that does not compile
// and was not touched is no reason to refuse the other pages.
bool TProgramEditor::IsDue() const {
    const auto locked = access.Lock();
    if (IsEdited()) return true;
    if (frame->IsReadOnly()) return false;
    const auto isOff = [](const TStProgram& p) { return p.Calc->State == 0 && !TrimST(p.Calc->Text).isEmpty(); };
    return std::ranges::any_of(dynamic_cast<TCalcHost&>(draft.FB).Programs(), isOff) &&
           CheckProgramsOf(draft.FB).isEmpty();
}

bool TProgramEditor::Compiles() {
    TCompileResult result;
    {
        const auto locked = access.Lock();
        if (!EditsAllowed()) throw EError(u"Программа изменена, но сейчас её изменять нельзя."_s);
        result = CheckProgramsOfCopy(draft.FB, *EditedCopy());
    }
    if (!result.Errors.isEmpty()) frame->ShowError(result);
    return result.Errors.isEmpty();
}

bool TProgramEditor::ReadyToApply() {
    return !IsDue() || Compiles();
}

void TProgramEditor::Apply() {
    if (IsDue()) Commit();
}

void TProgramEditor::Compile() {
    access.CheckNotLost();
    if (!Compiles() || !draft.IsBlockItself()) return;
    const auto locked = access.Lock();
    Commit();
    Load();
}

// Unfinished work is kept too, unless it would take the place of a program that is running.
void TProgramEditor::CommitIfEdited() {
    const auto locked = access.Lock();
    if (!IsEdited() || !EditsAllowed()) return;
    if (access.Project().OnlineMode && !CheckProgramsOfCopy(draft.FB, *EditedCopy()).Errors.isEmpty()) return;
    Commit();
    Load();
}

// The compiler has laid the references out anew, so every one of them counts as changed.
void TProgramEditor::Commit() {
    TFB& fb = draft.FB;
    TProject& project = access.Project();
    WriteTo(fb);
    CompileFB(fb);
    fb.Device()->SUChanged = true;
    if (!FBOnlyOnUpperLevel(&fb)) fb.Device()->NUChanged = true;
    project.BeginUpdate();
    for (int n = 1; n <= fb.RefCount(); ++n) project.RefChanged(fb, n);
    project.EndUpdate();
}
