#include "BuildSettings.h"

// A build machine defines these. Any other build has no changelist.
#ifndef BUILT_FROM_CHANGELIST
#define BUILT_FROM_CHANGELIST 0
#endif
#ifndef BRANCH_NAME
#define BRANCH_NAME "main"
#endif

int BuildSettings::GetCurrentChangelist() { return BUILT_FROM_CHANGELIST; }

const TCHAR* BuildSettings::GetBranchName() { return TEXT("") BRANCH_NAME; }

const TCHAR* BuildSettings::GetBuildVersion() { return TEXT("") BRANCH_NAME "-CL-" PREPROCESSOR_TO_STRING(BUILT_FROM_CHANGELIST); }
