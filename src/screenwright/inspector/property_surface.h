// The two columns of the inspector, names and values: one painted surface, with one edit line and its button on the
// selected row. A row costs no widget, so a component fills it within a frame of the screen.
#pragma once

#include <QAbstractScrollArea>

#include "screenwright/inspector/property_editor.h"

class QLineEdit;
class QToolButton;
class TQvPopupListBox;

class TPropertySurface : public QAbstractScrollArea {
public:
    static constexpr int RowHeight = 16;

    TPropertySurface();

    void ShowEditors(TQvPropEditorList top);  // no row is selected then; what is half typed is dropped
    void RefreshValues();                     // leaves alone what is being typed
    void CommitTyping();                      // a text that is refused is dropped without a word

    int RowCount() const { return int(lines.size()); }
    TQvPropertyEditor& EditorAt(int row) const { return *lines.at(size_t(row)).Editor; }
    int SelectedRow() const;  // -1: none
    void SelectRow(int row);
    int Split() const;  // where the divider stands

protected:
    bool event(QEvent* e) override;
    bool eventFilter(QObject* object, QEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;

private:
    // A visible row as it is painted: painting asks no component.
    struct TLine {
        TEditorPtr Editor;
        QString Name, Value;
        int Attributes;
        bool operator==(const TLine&) const = default;
    };
    static void AddLines(const TQvPropEditorList& editors, std::vector<TLine>& to);

    QRect RowRect(int row) const;
    QRect ValueRect(int row) const;
    QRect ExpanderRect(int row) const;
    bool IsOnDivider(int x) const;
    void PaintRow(QPainter& p, int row) const;
    void LayOut();

    bool IsTyped() const;
    void PutText(const QString& text);
    void Change(const std::function<void(TQvPropertyEditor&)>& change, bool tellsRefusal);
    void Commit(bool tellsRefusal);
    void TextEdited();
    void TakeBack();
    bool DoubleClick();
    void DropList();

    TQvPropEditorList editors;
    std::vector<TLine> lines;
    TEditorPtr current;
    QString shown;         // what the edit line was given: a text that differs has been typed
    QString beforeTyping;  // what Escape gives back to a row that is set at every key
    int split = 0;         // 0: in the middle
    bool isDraggingSplit = false;

    QLineEdit* const edit;
    QToolButton *const editButton, *const comboButton;
    TQvPopupListBox* const popup;
};
