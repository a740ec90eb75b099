/*
 * Describes options as plain data: enums classify an option, small structs pair a label with a
 * number, and a row struct gathers both. There are no methods, so nothing here checks that fields
 * agree; code that fills a row must keep them consistent. The row holds the fields of all control
 * kinds side by side, and its option type tells which kind is meant.
 */
#pragma once

#include "CoreMinimal.h"
#include "KROptionTypes.generated.h"

/** The control that edits an option. */
UENUM( BlueprintType )
enum class EOptionType : uint8
{
	OT_Checkbox,
	OT_Slider,
	OT_IntegerSelection,
	OT_FloatSelection,
	OT_Custom
};

UENUM( BlueprintType )
enum class EOptionNetmodeType : uint8
{
	ONT_ServerAndClient,
	ONT_OnlyServer,
	ONT_OnlyClient
};

UENUM( BlueprintType )
enum class EOptionGamemodeType : uint8
{
	OGT_Always,
	OGT_OnlyInMainMenu,
	OGT_OnlyInGame
};

/** The graphics APIs with which an option works. */
UENUM( BlueprintType )
enum class EOptionRHIType : uint8
{
	ORT_Always,
	ORT_DisableForVulkan
};

/** The builds in which something is shown. Each value also includes the builds of the values listed before it. */
UENUM( BlueprintType )
enum class EIncludeInBuilds : uint8
{
	/* The order carries meaning, so a new value must go at its place in the sequence. For example,
	   IIB_PrivateBuilds (2) also covers development builds (1), but not public ones (3). */
	IIB_Never,
	IIB_Development,
	IIB_PrivateBuilds,
	IIB_PublicBuilds
};

USTRUCT( BlueprintType )
struct FIntegerSelection
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	FText Name;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	int32 Value = 0;
};

/* Repeats the integer variant with a float because Unreal's reflection does not support templated
   USTRUCTs. */
USTRUCT( BlueprintType )
struct FFloatSelection
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	FText Name;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float Value = 0.f;
};

/** The data from which a row of the options menu is built. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FOptionRowData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	FText OptionName;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	FText Tooltip;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	EOptionType OptionType = EOptionType::OT_Checkbox;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	FString ConsoleVariable;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	bool DefaultCheckBoxValue = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float MinValue = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float MaxValue = 0.f;

	/* The display range is separate from MinValue and MaxValue, and DefaultSliderValue is given on
	   this scale. Both ranges start as 0 to 0, so a slider row has to fill them in. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float MinDisplayValue = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float MaxDisplayValue = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	int32 MaxFractionalDigits = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	bool ShowZeroAsOff = false;

	/** The slider's default value, in display units. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	float DefaultSliderValue = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	TArray<FIntegerSelection> IntegerSelectionValues;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	TArray<FFloatSelection> FloatSelectionValues;

	/* A zero-based position in the list, not a Value: with the values 10, 20 and 30, index 1 means
	   20. The initial 0 matches no entry while the list is empty. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	int32 DefaultSelectionIndex = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	bool BlockLastIndexFromManualSelection = false;

	/* Null unless set. This is a hard reference, so loading the owner of the row also loads the
	   class. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	TObjectPtr<UClass> CustomWidgetClass;

	/* This and the next three fields start at their least restrictive value, so a row limits its
	   availability only where it sets one of them. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	EOptionNetmodeType NetmodeAvailability = EOptionNetmodeType::ONT_ServerAndClient;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	EOptionGamemodeType GamemodeAvailability = EOptionGamemodeType::OGT_Always;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	EOptionRHIType RHIAvailability = EOptionRHIType::ORT_Always;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	EIncludeInBuilds BuildAvailability = EIncludeInBuilds::IIB_PublicBuilds;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Option" )
	bool SubOption = false;
};
