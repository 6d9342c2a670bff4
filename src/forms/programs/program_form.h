// The form of a block with programs: the pages of Base, and one with an editor. A program that does not compile stops
// the whole apply.
#pragma once

#include <QScopeGuard>

#include "base/ask.h"
#include "forms/check/check_form.h"
#include "forms/core/fb_props.h"

template <class Base, class Editor>
class TProgramProps final : public Base {
public:
    // Where the form edits the block itself there is no way back, so what was typed is kept.
    void done(int result) override {
        if (this->Draft().IsBlockItself() && !this->Access().IsLost()) Guarded([this] { editor->CommitIfEdited(); });
        Base::done(result);
    }

private:
    // A block that has nothing to simulate opens with its program where others open with their simulation.
    void Build() override {
        Base::Build();
        TPropsPage& page = this->Page(pgSimulate).IsEmpty() ? this->Page(pgSimulate) : this->AddPage({});
        page.Title = Editor::Title();
        page.ShownIf = [this] { return this->Level() > smOper; };
        editor = new Editor(this->Access(), this->Draft());
        page.Add(editor, true).OnLoad([this] { editor->Load(); }).OnRefresh([this] { editor->UpdateState(); });
        page.OnShow([this] {  // another page may have changed the block
            if (!editor->IsEdited()) editor->Load();
        });
    }

    void CommitPages(bool checking) override {
        Base::CommitPages(checking);
        if (!checking && !editor->ReadyToApply()) throw EAbort();
    }

    // The fields go first: a step's conditions may change their numbers.
    void ApplyToBlock() override {
        Base::ApplyToBlock();
        editor->Apply();
    }

    bool Check(bool showAlways) override {
        if (!editor->IsEdited()) return Base::Check(showAlways);
        TFBPtr copy = editor->EditedCopy();
        const auto end = qScopeGuard([&] {
            const auto locked = this->Lock();
            copy.reset();
        });
        return CheckAndShow(this, this->Access().Project(), copy.get(), showAlways);
    }

    Editor* editor = nullptr;
};
