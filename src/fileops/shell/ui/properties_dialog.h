// The properties of files, folders and drives: what they are, who may use them, and whether they are shared.
#pragma once

#include <string>
#include <vector>

#include "panels/model/side.h"

class QWidget;

namespace shell {

enum class PropertiesPage { General, Permissions, Owner, Sharing };
void ShowProperties(QWidget* window, const std::vector<std::string>& paths,
                    PropertiesPage page = PropertiesPage::General);
// Of the selected entries, else of the one under the cursor; on ".." of the folder. False: they have no
// paths.
bool ShowPropertiesOf(QWidget* window, Side side);

}  // namespace shell
