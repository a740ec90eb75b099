#pragma once

#include "CoreMinimal.h"
#include "Misc/EnumClassFlags.h"
#include "UObject/ObjectMacros.h"
#include "KRPlayerMappingContext.generated.h"

class UInputMappingContext;

/** The groups in which the player character binds its input handlers. */
UENUM( BlueprintType, meta = ( Bitflags ) )
enum class EActionsToBind : uint8
{
	None = 0,
	Movement = 1,
	Camera = 2,
	Actions = 4,
	Cheats = 8,
	All = 255,
};
ENUM_CLASS_FLAGS( EActionsToBind );

/** The categories by which the player character's mapping contexts are switched on and off. */
UENUM( BlueprintType, meta = ( Bitflags ) )
enum class EPlayerMappingContextCategory : uint8
{
	None = 0,
	Movement = 1,
	Actions = 2,
	EquipmentHandling = 4,
	EquipmentActions = 8,
	Interface = 16,
	Cheats = 32,
	Camera = 64,
	GamepadDefault = 128,
	All = 255,
};
ENUM_CLASS_FLAGS( EPlayerMappingContextCategory );

/** One of the player character's mapping contexts. */
USTRUCT( BlueprintType )
struct FPlayerMappingContext
{
	GENERATED_BODY()

	/** A single category. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	EPlayerMappingContextCategory ContextCategory = EPlayerMappingContextCategory::None;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> MappingContext;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Input" )
	int32 Priority = 0;
};
