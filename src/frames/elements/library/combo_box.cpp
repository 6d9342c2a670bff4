#include "frames/elements/library/combo_box.h"

#include <algorithm>
#include <optional>

#include <QComboBox>
#include <QKeyEvent>
#include <QStylePainter>

#include "frames/kernel/order.h"

namespace {

class TList : public QComboBox {
public:
    using QComboBox::QComboBox;

    std::optional<TConnectionNo> OpenedUnder;  // of the list from which a line is being chosen

    void showPopup() override {
        OpenedUnder = PresentConnection();
        QComboBox::showPopup();
    }

private:
    // Qt would choose a line of the closed list at every arrow, Home, End or letter.
    void keyPressEvent(QKeyEvent* e) override {
        const int key = e->key();
        const bool isArrow = key == Qt::Key_Up || key == Qt::Key_Down;
        const bool steps = isArrow || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
        if (key == Qt::Key_F4 || (isArrow && e->modifiers() & Qt::AltModifier) ||
            (key == Qt::Key_Space && !isEditable())) {
            showPopup();
        } else if (isEditable() && !steps) {
            OpenedUnder.reset();
            QComboBox::keyPressEvent(e);
        } else {
            e->ignore();
        }
    }
    // The style would paint a list that is not editable as grey as a button.
    void paintEvent(QPaintEvent* e) override {
        if (isEditable()) return QComboBox::paintEvent(e);
        QStylePainter p(this);
        QStyleOptionComboBox o;
        initStyleOption(&o);
        o.subControls = QStyle::SC_ComboBoxFrame;
        o.palette.setBrush(QPalette::Button, palette().base());
        p.drawComplexControl(QStyle::CC_ComboBox, o);
        o.subControls = QStyle::SC_ComboBoxArrow;
        o.palette = palette();
        p.drawComplexControl(QStyle::CC_ComboBox, o);
        if (hasFocus())
            p.fillRect(style()->subControlRect(QStyle::CC_ComboBox, &o, QStyle::SC_ComboBoxEditField, this),
                       palette().highlight());
        if (currentIndex() < 0) o.currentText = placeholderText();
        p.drawControl(QStyle::CE_ComboBoxLabel, o);
    }
};

}  // namespace

TComboBox::TComboBox() {
    Width = 145, Height = 21;
    ParentColor = false;
    Color = clWindow;
    TabStop = true;
}

void TComboBox::SetItems(const QStringList& items) {
    Items = items;
    ItemIndex = -1;
    Changed();
}

void TComboBox::SetItemIndex(int index) {
    if (index < 0 || index >= Items.size()) index = -1;
    if (index == ItemIndex) return;
    ItemIndex = index;
    Changed();
}

QWidget* TComboBox::MakeWidget(QWidget* parent) {
    auto* list = new TList(parent);
    list->setEditable(IsTyped());
    list->setInsertPolicy(QComboBox::NoInsert);
    QObject::connect(list, &QComboBox::activated, list, [this, list](int index) {
        ItemIndex = index;
        Text = Items.value(index);
        Operate([this] { Picked(); }, std::exchange(list->OpenedUnder, {}).value_or(PresentConnection()));
    });
    QObject::connect(list, &QComboBox::editTextChanged, list, [this](const QString& text) { Text = text; });
    return list;
}

void TComboBox::ShowState() {
    TWindowElem::ShowState();
    auto* list = static_cast<QComboBox*>(Widget());
    QStringList shown;
    for (int i = 0; i < list->count(); ++i) shown << list->itemText(i);
    if (Sorted) std::sort(Items.begin(), Items.end());
    if (shown != Items) {
        const QString text = Text;
        list->hidePopup();  // the line under the mouse may mean something else now
        list->clear();
        list->addItems(Items);
        Text = text;
    }
    list->setMaxVisibleItems(std::max(DropDownCount, 1));
    list->setPlaceholderText(IsBlank() ? NoValueText : QString());
    list->setCurrentIndex(IsBlank() ? -1 : ItemIndex);
    if (IsTyped() && ItemIndex < 0 && !IsBlank()) list->setEditText(Text);
    QPalette colors = list->palette();
    colors.setColor(QPalette::Base, Color);
    colors.setColor(QPalette::Text, Font.Color);
    colors.setColor(QPalette::Disabled, QPalette::Text, clGrayText);
    list->setPalette(colors);
}

const TClassInfo TComboBox::Info = Published<TComboBox>("TComboBox", TWindowElem::Info,
                                                        {
                                                            P<&TComboBox::Style>("Style"),
                                                            P<&TComboBox::DropDownCount>("DropDownCount"),
                                                            P<&TComboBox::Items>("Items"),
                                                            P<&TComboBox::ItemIndex>("ItemIndex"),
                                                            P<&TComboBox::Sorted>("Sorted"),
                                                            P<&TComboBox::Text>("Text"),
                                                        });
