#include "screenwright/inspector/inspector.h"

#include <algorithm>

#include <QBoxLayout>
#include <QComboBox>

#include "screenwright/editors/registration.h"
#include "screenwright/inspector/property_surface.h"

namespace {

constexpr int refreshDelay = 40;  // ms; a drag changes a component far more often than anybody reads

QString EntryText(const TComponent& c) {
    return Format(u"%s  %s", c.Name, QString::fromLatin1(c.Class().Name));
}

// Parts that an element makes for itself have no name, and are not the engineer's.
bool IsListed(const TComponent& c) {
    return c.IsStored() || !c.Name.isEmpty();
}

size_t ListedCount() {
    size_t count = 0;
    if (TFrame* root = Designer::Root()) root->ForEach([&](TComponent& c) { count += IsListed(c); });
    return count;
}

}  // namespace

TQvObjectInspector::TQvObjectInspector()
    : QWidget(nullptr, Qt::Dialog),
      box(new QComboBox),
      surface(new TPropertySurface),
      notify([this](bool) { RequestRefresh(); }) {
    RegisterStandardEditors();
    setWindowTitle(u"Инспектор объектов"_s);
    box->setObjectName(u"CB1"_s);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    box->setStyleSheet(u"combobox-popup: 0"_s);  // a list with a scroll bar, not a menu as high as the screen
    box->setMaxVisibleItems(20);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(1);
    column->addWidget(box);
    column->addWidget(surface);
    surface->setFocus();

    refreshTimer.setSingleShot(true);
    connect(&refreshTimer, &QTimer::timeout, surface, &TPropertySurface::RefreshValues);
    connect(box, &QComboBox::activated, this, [this](int entry) {
        if (const TComponentPtr c = entries.at(size_t(entry))) Designer::ShowOnFrame(*c);
    });
    ListComponents();
    ComponentSelected(Designer::Selected());
}

void TQvObjectInspector::CommitTyping() {
    surface->CommitTyping();
}

// The same component keeps its open rows: every drag begins by selecting it.
void TQvObjectInspector::ComponentSelected(TComponent* c) {
    box->setCurrentIndex(EntryOf(c));
    if (c && c == inspected.Get()) return;
    inspected = c;
    surface->ShowEditors(c ? CreatePropertyEditors(TInstance(*c), 0) : TQvPropEditorList());
}

// A property may also make and free components, as the counts of a cell grid do.
void TQvObjectInspector::ComponentModified(TComponent& c) {
    const int entry = EntryOf(&c);
    const bool isRenamed = entry >= 0 && box->itemText(entry) != EntryText(c);
    if (isRenamed || ListedCount() != entries.size()) ListComponents();
    RequestRefresh();
}

void TQvObjectInspector::RequestRefresh() {
    if (isVisible() && !refreshTimer.isActive()) refreshTimer.start(refreshDelay);
}

void TQvObjectInspector::showEvent(QShowEvent*) {
    surface->RefreshValues();
}

void TQvObjectInspector::ListComponents(const TComponent* leaving) {
    std::vector<std::pair<QString, TComponent*>> all;
    if (TFrame* root = Designer::Root())
        root->ForEach([&](TComponent& c) {
            if (IsListed(c) && !(leaving && IsWithin(&c, *leaving))) all.emplace_back(EntryText(c), &c);
        });
    std::ranges::stable_sort(
        all, [](const auto& a, const auto& b) { return a.first.compare(b.first, Qt::CaseInsensitive) < 0; });
    QStringList texts;
    entries.clear();
    for (const auto& [text, c] : all) {
        texts << text;
        entries.emplace_back(c);
    }
    box->clear();
    box->addItems(texts);
    box->setCurrentIndex(EntryOf(inspected.Get()));
    box->setVisible(!all.empty());
    RequestRefresh();  // a reference to what leaves empties itself
}

int TQvObjectInspector::EntryOf(const TComponent* c) const {
    const auto entry = std::ranges::find(entries, c, &TComponentPtr::Get);
    return !c || entry == entries.end() ? -1 : int(entry - entries.begin());
}
