#include "foundation/work/operation_host.h"

#include "foundation/texts.h"

void ShowNotSupported(OperationHost& host) {
  host.Box({.text = LoadLangString(1348), .icon = BoxIcon::Error});
}
