/*
 * Registers two version numbers with the engine, each under a fixed GUID. Archives store the
 * number with its GUID, so a changed GUID cuts existing data off from its version.
 */
#include "KRCustomVersions.h"

#include "Serialization/CustomVersion.h"

const FGuid FTessellarisCustomVersion::GUID( 0xF4E61DC1, 0x7C029ACE, 0x85D7D561, 0xE42F6A3D );
const FGuid FSaveCustomVersion::GUID( 0x5D0C9E41, 0x3B7F4A68, 0x9C12E0D7, 0x68A4F325 );

static FCustomVersionRegistration RegisterTessellarisVersion( FTessellarisCustomVersion::GUID, FTessellarisCustomVersion::LatestVersion, TEXT( "Dev-Framework" ) );
static FCustomVersionRegistration RegisterSaveVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
