// What is each program's own in the night: its start, its steps, and the lines of its table that need not be written.
#include <QDir>

#include "base/ask.h"
#include "base/format.h"
#include "frames/kernel/data_source.h"
#include "frames/window/frame_window.h"
#include "night/walk.h"
#include "runner/main_window.h"
#include "runner/menu_commands.h"
#include "runner/paperwork/employee_select.h"
#include "screenwright/designer.h"
#include "screenwright/inspector/property_editor.h"
#include "screenwright/main_window.h"
#include "startup/plant_link.h"

namespace {

const QString paletteFrame = u"Palette.dk"_s;

QStringList FramesOf(const TNightWorks& works) {
    return QDir(works.Data + u"/Kadrs"_s).entryList({u"*.dk"_s});
}

TComponent* FindElement(TFrame& frame, const QString& nameOrClass) {
    TComponent* found = nullptr;
    frame.ForEach([&](TComponent& c) {
        if (!found && (c.Name == nameOrClass || QLatin1StringView(c.Class().Name) == nameOrClass)) found = &c;
    });
    return found;
}

// ── The workstation ─────────────────────────────────────────────────────────────────────────────────────────────────

TStepKind AtElement(std::function<TDeed(QWidget& canvas, QPoint at)> deed) {
    return [deed](QWidget& window, const QString& name) {
        const auto* shown = qobject_cast<TForm_TechKadr*>(&window);
        const TControl* element = shown ? As<TControl>(FindElement(shown->Frame(), name)) : nullptr;
        if (!element) return TDeed();
        const QRect place(element->PlaceIn(shown->Frame()), element->Bounds().size());
        return deed(*shown->Frame().Widget(), place.center());
    };
}

TDeed ChooseMenuLine(TProto_RunTime& strip, int code, const QString& frame) {
    return [&strip, code, frame] {
        const auto line = New<TStoredItem>();
        line->ProcIndex = code;
        line->KadrName = frame;
        strip.MenuCommand(*line);
    };
}

void AddRunnerSteps(std::map<QString, TStepKind>& steps, TProto_RunTime& strip) {
    steps[u"frame"_s] = [&strip](QWidget&, const QString& file) { return ChooseMenuLine(strip, 0, file); };
    steps[u"command"_s] = [&strip](QWidget&, const QString& code) { return ChooseMenuLine(strip, code.toInt(), {}); };
    steps[u"menu-of"_s] = AtElement(RightClick);
    steps[u"operate"_s] = AtElement(LeftClick);
    steps[u"form"_s] = [](QWidget&, const QString& block) -> TDeed {
        return [block] { DataSource()->ShowDetail(block); };
    };
    steps[u"new-shift"_s] = [&strip](QWidget&, const QString&) -> TDeed {
        return [&strip] {
            QString employee;
            SelectShiftEmployee(
                employee, [] { return ShiftAround(LiveShifts(), Now()); }, &strip);
        };
    };
    steps[u"open-alarms"_s] = [](QWidget&, const QString&) {
        const TWindowList shown = ShownWindows();
        const auto counter = std::ranges::find(shown, u"TMessCount"_s, [](QWidget* w) { return ClassOf(*w); });
        return counter == shown.end() ? TDeed() : CommonSteps()[u"double-click"_s](**counter, u"TMessCount"_s);
    };
}

// Every frame, and the menu of one element of each class.
QStringList FrameLines(const TNightWorks& works) {
    QStringList lines;
    QSet<const TClassInfo*> seen;
    for (const QString& file : FramesOf(works)) {
        lines << u"TForm_TechKadr: frame "_s + file;
        if (file == paletteFrame) continue;  // its elements lie on top of each other
        const std::unique_ptr<TForm_TechKadr> window(LoadTechKadr(works.Data + u"/Kadrs/"_s + file, false));
        for (const auto& child : window->Frame().Children()) {
            const TControl* element = As<TControl>(child.get());
            if (!element || seen.contains(&element->Class()) || child->MenuRows().empty() ||
                !window->BuildPopupMenu(element->Bounds().center()))
                continue;
            seen << &element->Class();
            lines << u"  QMenu: menu-of "_s + element->Name;
        }
    }
    return lines;
}

// A command that nobody has written into the table is tried all the same.
QStringList CommandLines(const QStringList& written) {
    QStringList lines;
    for (const int code : ServedMenuCodes())
        if (const QString step = Format(u": command %d", code); written.filter(step).isEmpty()) lines << u'*' + step;
    return lines;
}

// ── The designer ────────────────────────────────────────────────────────────────────────────────────────────────────

// "TShape Brush Color": a property of the first element of this class, or one below it.
TDeed EditProperty(QWidget&, const QString& words) {
    QStringList path = words.split(u' ');
    TComponent* element = Designer::Root() ? FindElement(*Designer::Root(), path.takeFirst()) : nullptr;
    if (!element) return {};
    TQvPropEditorList rows = CreatePropertyEditors(TInstance(*element), 0);
    TEditorPtr editor;
    for (const QString& name : std::as_const(path)) {
        const auto found = std::ranges::find(rows, name, &TQvPropertyEditor::GetName);
        if (found == rows.end()) return {};
        editor = *found;
        editor->SetExpanded(true);
        rows = editor->SubEditors();
    }
    return [element, editor] {
        Designer::ShowOnFrame(*element);
        Guarded([&] { editor->Edit(); });
    };
}

// The first line that an element adds to the designer's menu.
TDeed RunVerb(QWidget&, const QString& name) {
    TComponent* element = Designer::Root() ? FindElement(*Designer::Root(), name) : nullptr;
    return element ? element->DesignRows().at(0).Action : TDeed();
}

// Goes down the inspector's rows, one each time that it is asked, to the first that has a list of values.
TDeed ListValues(QWidget& inspector, const QString&) {
    const auto& steps = CommonSteps();
    if (const TDeed drop = steps.at(u"press"_s)(inspector, u"ComboBtn"_s)) return drop;
    if (const TDeed down = steps.at(u"key"_s)(inspector, u"TPropertySurface Down"_s)) down();
    return {};
}

void AddEditorLines(const TQvPropEditorList& rows, const QString& path, QSet<QByteArray>& seen, QStringList& lines) {
    for (const TEditorPtr& row : rows) {
        const TQvPropertyEditor& editor = *row;
        const QString way = path + u' ' + editor.GetName();
        const QByteArray kind = typeid(editor).name();
        const bool hasDialog =
            editor.Attributes() & paDialog && editor.Prop.Type().Kind != tkEnum;  // those only step on
        if (hasDialog && !seen.contains(kind)) {
            seen << kind;
            lines << u"  *: edit "_s + way;
        }
        if (!(editor.Attributes() & paSubProperties) || editor.Prop.Type().Kind != tkObject) continue;
        row->SetExpanded(true);
        AddEditorLines(row->SubEditors(), way, seen, lines);
    }
}

// Every frame, and on that of the palette each kind of dialog that the inspector has.
QStringList DesignLines(const TNightWorks& works) {
    QStringList lines;
    for (const QString& file : FramesOf(works)) {
        lines << u"TForm_ProtoTechKadr: frame "_s + file;
        if (file != paletteFrame) continue;
        QSet<QByteArray> seen;
        TDesignFrame::Load(works.Data + u"/Kadrs/"_s + file)->Frame().ForEach([&](TComponent& c) {
            AddEditorLines(CreatePropertyEditors(TInstance(c), 0), c.Name, seen, lines);
        });
    }
    return lines;
}

}  // namespace

TNightProgram StartRunner(const TNightWorks& works) {
    auto* strip = new TProto_RunTime;
    TNightProgram runner;
    runner.Main.reset(strip);
    runner.Cache = [strip] { return strip->Cache(); };
    AddRunnerSteps(runner.Steps, *strip);
    runner.DerivedLines = [&works](const QStringList& written) {
        CloseAllFrames();
        QStringList lines = FrameLines(works) + CommandLines(written);
        for (const auto& [form, block] : works.Forms) lines << Format(u"*: form %s > pages", block);
        return lines;
    };
    strip->show();
    return runner;
}

TNightProgram StartDesigner(const TNightWorks& works) {
    auto* main = new TForm_MainGen;
    TNightProgram designer;
    designer.Main.reset(main);
    designer.Cache = [main] { return main->Cache(); };
    designer.Steps[u"edit"_s] = EditProperty;
    designer.Steps[u"verb"_s] = RunVerb;
    designer.Steps[u"list-values"_s] = ListValues;
    designer.Steps[u"operate"_s] = AtElement(LeftClick);
    designer.Steps[u"frame"_s] = [main, &works](QWidget&, const QString& file) -> TDeed {
        return [main, path = works.Data + u"/Kadrs/"_s + file] { main->Workspace().OpenFrame(path); };
    };
    designer.Steps[u"command"_s] = [main](QWidget&, const QString& name) -> TDeed {
        QAction* action = &main->Action(name);
        return action->isEnabled() ? [action] { action->trigger(); } : TDeed();
    };
    designer.DerivedLines = [main, &works](const QStringList&) {
        main->Workspace().DiscardAll();
        return DesignLines(works);
    };
    main->StartWork(works.Data + u"/Kadrs/Demo.kpr"_s);
    return designer;
}
