/*
 * Registers two custom versions with the engine during static initialisation, so that archives can
 * store under each GUID the version of the data they hold.
 */
#include "Save/KRCustomVersions.h"

#include "Serialization/CustomVersion.h"

const FGuid FTessellarisCustomVersion::GUID( 0xF4E61DC1, 0x7C029ACE, 0x85D7D561, 0xE42F6A3D );
const FGuid FSaveCustomVersion::GUID( 0x21043E2F, 0x13E61FD6, 0x513B9D51, 0x3636A230 );

static FCustomVersionRegistration RegisterTessellarisVersion(
	FTessellarisCustomVersion::GUID, FTessellarisCustomVersion::LatestVersion, TEXT( "Dev-Framework" ) );
static FCustomVersionRegistration RegisterSaveVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
