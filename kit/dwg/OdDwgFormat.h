// DWG and DWT files, R13 to 2018.
#pragma once

// Lets databases read and write them. Repeatable; after odDbInitialize.
void odDwgInitialize();
