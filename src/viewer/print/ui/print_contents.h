// Prints what a viewer shows: each of these asks the user, then runs the job. `path` is that of the file.
#pragma once

#include <QImage>
#include <functional>
#include <string>

#include "viewer/print/ui/paper.h"

class QTextDocument;

namespace viewer {

struct PrintedText {
  Source source;
  TextFormat format;
  FontKind font = FontKind::Ansi;
  int tabWidth = 8;
  Range selection = {};
};
void PrintText(QWidget* owner, const std::string& path, const PrintedText& text);
DrawPages PagesOfText(const PrintedText& text, const PrintOrder& order);

// The functions run in the worker.
void PrintRichText(QWidget* owner, const std::string& path, bool hasSelection,
                   std::function<void(QTextDocument& document, bool selectionOnly)> fill);
void PrintPicture(QWidget* owner, const std::string& path, std::function<QImage()> decode, bool fit);

}  // namespace viewer
