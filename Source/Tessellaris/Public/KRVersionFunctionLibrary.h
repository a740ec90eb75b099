#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRVersionFunctionLibrary.generated.h"

/** The release channels of the game. */
UENUM( BlueprintType )
enum class EGameVersion : uint8
{
	GV_Main,
	GV_Experimental,
	GV_ClosedBeta,
	GV_Other,
};

/** Functions that describe the running build. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRVersionFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns the version as players see it: "CL#" followed by the changelist. */
	UFUNCTION( BlueprintPure, Category = "Version" )
	static FString GetVersionString();

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsPublicBuild() { return true; }

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsClosedBetaBuild() { return false; }

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsWatermarkVisible() { return false; }

	/** Returns the release channel, derived from the application name that the launcher passes. */
	UFUNCTION( BlueprintPure, Category = "Version" )
	static EGameVersion GetGameVersion();

private:
	/** The prefix of the names by which launchers know the release channels. */
	UPROPERTY( config )
	FString mProjectCodeName;
};
