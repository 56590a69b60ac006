#pragma once

// Makes the built-in pictures and menus known. Called once, first thing, by every program with windows.
void InitResources();
