#include "foundation/work/operation_host.h"

#include "foundation/texts.h"

void ShowNotSupported(OperationHost& host) {
  host.Box({.text = LoadLangString(1348 /* Function not supported */), .icon = BoxIcon::Error});
}
