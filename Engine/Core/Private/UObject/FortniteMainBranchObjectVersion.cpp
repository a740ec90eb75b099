/*
 * Registers the main branch number during static initialization; the registration reads the key,
 * so the key comes first.
 */
#include "UObject/FortniteMainBranchObjectVersion.h"

#include "Misc/Guid.h"
#include "Serialization/CustomVersion.h"

const FGuid FFortniteMainBranchObjectVersion::GUID(0x3B1D70C4, 0x9E5A4F62, 0xA7C80E2D, 0x64F913BB);

static FCustomVersionRegistration RegisterVersion(FFortniteMainBranchObjectVersion::GUID, FFortniteMainBranchObjectVersion::LatestVersion, TEXT("Main"));
