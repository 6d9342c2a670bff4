#include "screenwright/editors/bindings_dialog.h"

#include <algorithm>

#include <QBoxLayout>
#include <QCloseEvent>
#include <QFileInfo>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <QTimer>

#include "frames/kernel/names.h"
#include "screenwright/document/design_frame.h"
#include "screenwright/questions.h"
#include "widgets/placement.h"

namespace {

enum TBindingColumn { bcFrame, bcComponent, bcOld, bcNew, BindingColumnCount };

}  // namespace

QString TForm_ReNameBindings::TBindingObject::Name() const {
    const TValue value = Owner.Get(Property);
    return Line >= 0 ? value.Texts().value(Line) : Owner.Exists() ? value.Text() : QString();
}

// The names are read by an event of their own, when the frames have been bound to the new project.
TForm_ReNameBindings::TForm_ReNameBindings(std::function<std::vector<TDesignFrame*>()> frames)
    : QWidget(nullptr, Qt::Dialog | Qt::WindowStaysOnTopHint),
      frames(std::move(frames)),
      grid(new QTableWidget(0, BindingColumnCount)),
      part(new QLineEdit),
      newPart(new QLineEdit),
      notify([this](bool) { QTimer::singleShot(0, this, [this] { ShowPresent(nullptr); }); }) {
    setWindowTitle(u"Изменение настроек"_s);
    grid->setHorizontalHeaderLabels({u"Кадр"_s, u"Имя компонента"_s, u"Старое значение"_s, u"Новое значение"_s});
    grid->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    grid->verticalHeader()->hide();
    grid->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    auto* replacePart = new QPushButton(u"Заменить во всех именах"_s);
    auto* parts = new QHBoxLayout;
    parts->addWidget(new QLabel(u"Часть имени"_s));
    parts->addWidget(part);
    parts->addWidget(new QLabel(u"на"_s));
    parts->addWidget(newPart);
    parts->addWidget(replacePart);
    auto* restore = new QPushButton(u"Восстановить"_s);
    auto* replace = new QPushButton(u"Групповая замена"_s);
    auto* leave = new QPushButton(u"Закрыть"_s);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(restore);
    buttons->addWidget(replace);
    buttons->addStretch();
    buttons->addWidget(leave);
    auto* column = new QVBoxLayout(this);
    column->addWidget(grid);
    column->addLayout(parts);
    column->addLayout(buttons);
    resize(760, 480);
    CenterOnScreen(*this);
    // Enter goes on to the next name, or whatever is typed next would replace the one just entered.
    connect(grid->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, [this](QWidget*, auto hint) {
        const int next = grid->currentRow() + 1;
        if (hint == QAbstractItemDelegate::SubmitModelCache && next < grid->rowCount())
            grid->setCurrentCell(next, bcNew);
    });
    for (QLineEdit* line : {part, newPart})
        connect(line, &QLineEdit::returnPressed, this, &TForm_ReNameBindings::ReplacePart);
    connect(replacePart, &QPushButton::clicked, this, &TForm_ReNameBindings::ReplacePart);
    connect(restore, &QPushButton::clicked, this, &TForm_ReNameBindings::Restore);
    connect(replace, &QPushButton::clicked, this, &TForm_ReNameBindings::Replace);
    connect(leave, &QPushButton::clicked, this, &QWidget::close);
}

// ── The list ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_ReNameBindings::CollectFrom(const TInstance& owner) {
    for (const TProp* p : owner.Class().Props()) {
        if (p->Store == psOld) continue;
        const TType& type = p->Type();
        const QString property = QString::fromLatin1(p->Name);
        TBindingObject binding{owner, property};
        binding.IsFrame = &type == &TTypeOf<TDetailPath>::Type() || property == u"FormName";
        if (p->Inner) {
            CollectFrom(owner.Nested(*p));
        } else if (type.Items) {
            const TValue items = owner.Get(property);
            for (int i = 0, count = items.If<TItems>() ? int(items.If<TItems>()->Items.size()) : 0; i < count; ++i)
                CollectFrom(owner.Item(*p, i));
        } else if (&type == &TTypeOf<TFieldNames>::Type()) {
            for (const qsizetype count = owner.Get(property).Texts().size(); ++binding.Line < count;)
                rows.push_back(binding);
        } else if (&type == &TTypeOf<TFbName>::Type() || ((binding.IsFrame || &type == &TTypeOf<TFieldName>::Type() ||
                                                           &type == &TTypeOf<TDataPath>::Type()) &&
                                                          !binding.Name().isEmpty())) {
            rows.push_back(binding);
        }
    }
}

// One that needs a block is listed also while it has none. But most could be bound in several ways, and are in one.
void TForm_ReNameBindings::CollectComponent(TComponent& c) {
    const auto first = std::ptrdiff_t(rows.size());
    CollectFrom(TInstance(c));
    const auto isEmpty = [](const TBindingObject& binding) { return binding.Name().isEmpty(); };
    if (!std::all_of(rows.begin() + first, rows.end(), [&](const auto& b) { return b.IsFrame || isEmpty(b); }))
        rows.erase(std::remove_if(rows.begin() + first, rows.end(),
                                  [&](const auto& binding) { return binding.Line < 0 && isEmpty(binding); }),
                   rows.end());
}

void TForm_ReNameBindings::Collect() {
    rows.clear();
    grid->setRowCount(0);
    const std::vector<TDesignFrame*> open = frames();
    for (const TDesignFrame* document : open) {
        document->Frame().ForEach([this](TComponent& c) { CollectComponent(c); });
        for (int row = grid->rowCount(); row < int(rows.size()); ++row) {
            grid->insertRow(row);
            for (int column = 0; column < BindingColumnCount; ++column) {
                auto* cell = new QTableWidgetItem;
                if (column != bcNew) cell->setFlags(cell->flags() & ~Qt::ItemIsEditable);
                grid->setItem(row, column, cell);
            }
            grid->item(row, bcFrame)->setText(QFileInfo(document->FileName()).completeBaseName());
        }
    }
    grid->setColumnHidden(bcFrame, open.size() < 2);
    ShowPresent(nullptr);
}

bool TForm_ReNameBindings::IsTyped(int row) const {
    return grid->item(row, bcNew)->text() != grid->item(row, bcOld)->text();
}

bool TForm_ReNameBindings::HasTyped() const {
    for (int row = 0; row < grid->rowCount(); ++row)
        if (IsTyped(row)) return true;
    return false;
}

// Only what was typed stays: a name that is changed elsewhere must not be brought back by the next replacement.
void TForm_ReNameBindings::ShowPresent(const TComponent* of) {
    for (int row = 0; row < grid->rowCount(); ++row) {
        const TBindingObject& binding = rows[size_t(row)];
        const TComponent* owner = binding.Owner.Component();
        if (!owner || (of && of != owner)) continue;
        const bool isTyped = IsTyped(row);
        const QString name = binding.Name();
        grid->item(row, bcComponent)->setText(owner->Name);
        grid->item(row, bcOld)->setText(name);
        if (!isTyped) grid->item(row, bcNew)->setText(name);
    }
}

void TForm_ReNameBindings::ComponentDeleted(TComponent& c) {
    for (int row = grid->rowCount(); row-- > 0;) {
        const TComponent* owner = rows[size_t(row)].Owner.Component();
        if (owner && !IsWithin(owner, c)) continue;
        grid->removeRow(row);
        rows.erase(rows.begin() + row);
    }
}

// ── The new names ───────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_ReNameBindings::Restore() {
    for (int row = 0; row < grid->rowCount(); ++row) grid->item(row, bcNew)->setText(grid->item(row, bcOld)->text());
}

// Whole words only: "K1.Mill" stands in "K1.Mill.Main", but not in "K1.Mill2.Main".
void TForm_ReNameBindings::ReplacePart() {
    const QString old = part->text().trimmed(), fresh = newPart->text().trimmed();
    if (old.isEmpty()) return;
    const QRegularExpression places(
        u"(?:\\b|(?!\\w))"_s + QRegularExpression::escape(old) + u"(?:\\b|(?<!\\w))"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    for (int row = 0; row < grid->rowCount(); ++row) {
        QString name = grid->item(row, bcNew)->text();
        grid->item(row, bcNew)->setText(name.replace(places, fresh));
    }
}

// All are noted first, since each change shows the present names anew, and a trend may regroup its lines.
bool TForm_ReNameBindings::Replace() {
    const auto wanted = [this](int row) {
        const QString text = grid->item(row, bcNew)->text();
        return IsTyped(row) ? text.trimmed() : text;
    };
    std::vector<std::pair<TBindingObject, TValue>> changes;
    for (int row = 0; row < grid->rowCount(); ++row) {
        const TBindingObject& binding = rows[size_t(row)];
        if (binding.Line > 0) continue;  // goes with the first line
        if (binding.Line < 0) {
            changes.emplace_back(binding, wanted(row));
            continue;
        }
        TValueList lines;
        for (int next = row; next < grid->rowCount() && rows[size_t(next)].Line == next - row; ++next)
            lines.Values.emplace_back(wanted(next));
        changes.emplace_back(binding, lines);
    }
    if (!Guarded([&] {
            for (const auto& [binding, value] : changes) binding.Owner.Set(binding.Property, value);
        }))
        return false;
    Collect();
    return true;
}

void TForm_ReNameBindings::closeEvent(QCloseEvent* e) {
    grid->setCurrentItem(nullptr);  // takes what is half typed
    e->setAccepted(!HasTyped() || OfferToSave(akConfirm, u"Новые значения не применены. Заменить их в кадрах?"_s,
                                              [this] { return Replace(); }));
}
