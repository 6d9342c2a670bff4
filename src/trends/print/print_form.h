// What both windows for printing charts have: the printer above, the page's orientation and margins at the left.
#pragma once

#include <array>

#include <QDialog>

#include "trends/print/print_copy.h"
#include "widgets/printers.h"

class QBoxLayout;
class QComboBox;
class QLabel;
class QRadioButton;
class QSpinBox;

class TGraphPrintForm : public QDialog {
protected:
    // Orientation and margins can be saved under the settings key, if there is one. Throws without a printer.
    TGraphPrintForm(QWidget* parent, const QString& title, QPageLayout::Orientation orientation,
                    const QString& settingsKey = {});

    virtual QString DocumentTitle() const = 0;
    virtual void DrawPage(TChartPainter& painter, const QRect& area, double inches) const = 0;
    virtual void PageChanged() {}

    QPushButton* AddButton(QBoxLayout& to, const QString& caption, const QString& hint, std::function<void()> run);
    QMargins Margins() const { return margins[Orientation()]; }  // in percent
    void SetMargins(QMargins percent);                           // refused when they leave no room
    void DrawOn(TChartPainter& painter, QSize page) const;       // paper, or a picture of it

    TChosenPrinter Chosen;
    QBoxLayout *Side = nullptr, *Middle = nullptr;  // for what each form adds
    QPushButton* PrintButton = nullptr;

private:
    QPageLayout::Orientation Orientation() const { return Chosen.Printer().pageLayout().orientation(); }
    QLayout* MakeTop();
    QWidget* MakeOrientation();
    QWidget* MakeMargins();
    void ShowPage();
    void LoadMargins(QPageLayout::Orientation orientation);
    void Save();
    void Print();

    const QString settingsKey;
    std::array<QMargins, 2> margins{QMargins(5, 7, 5, 7), QMargins(7, 5, 7, 5)};  // by orientation
    QComboBox* printers = nullptr;
    std::array<QRadioButton*, 2> orientations{};
    QSpinBox *leftEdit = nullptr, *topEdit = nullptr, *rightEdit = nullptr, *bottomEdit = nullptr;
    QLabel* written = nullptr;
};
