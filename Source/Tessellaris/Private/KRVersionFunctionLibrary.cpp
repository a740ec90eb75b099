/*
 * Reports the engine's changelist as a version text, and sorts the running build into a release
 * channel by the launcher's artifact name.
 */
#include "KRVersionFunctionLibrary.h"

#include "LauncherInfo.h"
#include "Misc/EngineVersion.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVersionFunctionLibrary )

FString UKRVersionFunctionLibrary::GetVersionString() { return FString::Printf( TEXT( "CL#%i" ), int32( FEngineVersion::Current().GetChangelist() ) ); }

EGameVersion UKRVersionFunctionLibrary::GetGameVersion()
{
	const FString& CodeName = GetDefault<UKRVersionFunctionLibrary>()->mProjectCodeName;
	// With the code name "abc", the artifacts "abc" and "abcea" count as main, and "abctest" as
	// experimental. FString keys ignore case.
	const TMap<FString, EGameVersion> Channels = {
		{ TEXT( "main" ), EGameVersion::GV_Main },
		{ CodeName, EGameVersion::GV_Main },
		{ CodeName + TEXT( "ea" ), EGameVersion::GV_Main },
		{ TEXT( "experimental" ), EGameVersion::GV_Experimental },
		{ CodeName + TEXT( "test" ), EGameVersion::GV_Experimental },
		{ TEXT( "staging" ), EGameVersion::GV_Experimental },
		{ CodeName + TEXT( "stage" ), EGameVersion::GV_Experimental },
		{ CodeName + TEXT( "nightly" ), EGameVersion::GV_Experimental },
		{ TEXT( "nightly" ), EGameVersion::GV_Experimental },
	};

	// An empty name skips the lookup, since it would match the CodeName key if that were empty
	// too. Unknown names give GV_Other.
	const EGameVersion* Channel = GLauncherArtifact.IsEmpty() ? nullptr : Channels.Find( GLauncherArtifact );
	return Channel ? *Channel : EGameVersion::GV_Other;
}
