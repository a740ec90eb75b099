#pragma once

#include "CoreTypes.h"

/** How property text is written and read, and how values are compared. */
enum EPropertyPortFlags : uint32
{
	PPF_None = 0,
	PPF_Delimited = 1 << 1, // strings are quoted, so that the value can stand inside a structure or list
	PPF_CheckReferences = 1 << 2,
	PPF_ExportsNotFullyQualified = 1 << 3,
	PPF_ExportCpp = 1 << 4,
	PPF_InstanceSubobjects = 1 << 5,
	PPF_Copy = 1 << 6, // for the clipboard: transient members are left out
	PPF_ConfigOnly = 1 << 7, // only members marked "config"
	PPF_SimpleObjectText = 1 << 8, // object references without their class: /Game/A.A instead of Class'/Game/A.A'
	PPF_DeepComparison = 1 << 9, // instanced objects are equal if their values are
	PPF_DeepCompareInstances = 1 << 10,
	PPF_SerializedAsImportText = 1 << 11,
	PPF_PropertyWindow = 1 << 12,
	PPF_ForDiff = 1 << 13,
	PPF_DebugDump = 1 << 14,
};
