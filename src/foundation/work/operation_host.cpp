#include "foundation/work/operation_host.h"

#include "foundation/texts.h"

#include "foundation/text_ids.h"

void ShowNotSupported(OperationHost& host) {
  host.Box({.text = LoadLangString(text::kFunctionNotSupported), .icon = BoxIcon::Error});
}
