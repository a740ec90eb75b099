/*
 * Plain data with one independent one-bit flag per input. The struct blocks nothing by itself: a
 * flag takes effect only where code reads it before acting on that input. A default-constructed
 * gate has every flag false and so restricts nothing.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRDisabledInputGate.generated.h"

/** The inputs that a player may not use at the moment, during the onboarding for example. A set flag disables its input. */
USTRUCT( BlueprintType )
struct FDisabledInputGate
{
	/* Unreal saves these properties by name, so renaming a flag loses its value in existing assets
	   unless a core redirect maps the old name. */
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mJump : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mCrouch : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mOpenSearch : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mChat : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mInventory : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mDismantle : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mUse : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mVehicleRecording : 1 = false;

	/* The eight flags above fill one uint8, so this one begins a second byte. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mEmote : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mPhotoMode : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mFlashLight : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mOpenCodex : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mResourceScanner : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mBuildGun : 1 = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mHotbar : 1 = false;

	/* A further flag needs its own initializer too, or a gate declared as a plain local would
	   start with an indeterminate bit there. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	uint8 mToggleMap : 1 = false;
};
