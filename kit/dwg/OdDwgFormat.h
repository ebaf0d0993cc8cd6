// DWG and DWT files, R11 to 2018; written from R13 on.
#pragma once

// Lets databases read and write them. Repeatable; after odDbInitialize.
void odDwgInitialize();
