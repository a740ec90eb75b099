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

/** Tells which build is running. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRVersionFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** As players see it: "CL#" and the changelist. */
	UFUNCTION( BlueprintPure, Category = "Version" )
	static FString GetVersionString();

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsPublicBuild() { return true; }

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsClosedBetaBuild() { return false; }

	UFUNCTION( BlueprintPure, Category = "Version" )
	static bool IsWatermarkVisible() { return false; }

	/** The release channel, from the name that the launcher has for what it started. */
	UFUNCTION( BlueprintPure, Category = "Version" )
	static EGameVersion GetGameVersion();

private:
	/** Launchers know the channels by names that begin with it. */
	UPROPERTY( config )
	FString mProjectCodeName;
};
