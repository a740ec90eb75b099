#pragma once

#include "Misc/Variant.h"
#include "Settings/KROptionTypes.h"
#include "UObject/Object.h"
#include "KRUserSettingValueSelector.generated.h"

/** Defines how the user chooses a setting's value, and what its default is. */
UCLASS( Abstract, EditInlineNew, DefaultToInstanced, CollapseCategories )
class TESSELLARIS_API UKRUserSetting_ValueSelector : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the widget class that edits the value, or null. */
	virtual UClass* GetValueSelectorWidgetClass() const { return nullptr; }
	virtual EOptionType GetOptionType() const { return EOptionType::OT_Custom; }
	/** Returns the default value; an empty variant if there is none. */
	virtual FVariant GetDefaultValue() const { return FVariant(); }
};

UCLASS()
class TESSELLARIS_API UKRUserSetting_CheckBox : public UKRUserSetting_ValueSelector
{
	GENERATED_BODY()

public:
	UClass* GetValueSelectorWidgetClass() const override;
	EOptionType GetOptionType() const override { return EOptionType::OT_Checkbox; }
	FVariant GetDefaultValue() const override;

	UPROPERTY( EditAnywhere, Category = "Option" )
	bool DefaultCheckBoxValue = false;

	/** The defaults of platforms that differ from the general one, keyed by platform name. */
	UPROPERTY( EditAnywhere, Category = "Option" )
	TMap<FString, bool> PlatformDefaultCheckBoxValues;
};

/** Offers the values of a reflected enumeration. */
UCLASS()
class TESSELLARIS_API UKRUserSetting_EnumSelector : public UKRUserSetting_ValueSelector
{
	GENERATED_BODY()

public:
	UClass* GetValueSelectorWidgetClass() const override;
	EOptionType GetOptionType() const override { return EOptionType::OT_IntegerSelection; }

	UFUNCTION()
	TArray<FString> GetEnumOptions() const;
	/** Returns the values to choose from. Leaves out_defaultIndex unchanged if the default is not among them. */
	TArray<FIntegerSelection> GetIntegerSelectionValues( int32& out_defaultIndex ) const;

	UPROPERTY( EditAnywhere, Category = "Option" )
	FString EnumAsString;

	UPROPERTY( EditAnywhere, Category = "Option", meta=(GetOptions="GetEnumOptions") )
	FString DefaultEnumValue;
};

UCLASS()
class TESSELLARIS_API UKRUserSetting_IntSelector : public UKRUserSetting_ValueSelector
{
	GENERATED_BODY()

public:
	UKRUserSetting_IntSelector();

	UClass* GetValueSelectorWidgetClass() const override;
	EOptionType GetOptionType() const override { return EOptionType::OT_IntegerSelection; }
	FVariant GetDefaultValue() const override { return FVariant( Defaultvalue ); }

	UPROPERTY( EditAnywhere, Category = "Option" )
	int32 Defaultvalue = 0;

	UPROPERTY( EditAnywhere, Category = "Option" )
	TArray<FIntegerSelection> IntegerSelectionValues;

	UPROPERTY( EditAnywhere, Category = "Option" )
	bool BlockLastIndexFromManualSelection = false;

	UPROPERTY( EditAnywhere, Category = "Option" )
	bool LockLastIndexWhenSelected = false;

	UPROPERTY( EditAnywhere, Category = "Option" )
	bool ShowAsDropdown = false;
};

/** Offers a number within bounds, which may be displayed in other units. */
UCLASS()
class TESSELLARIS_API UKRUserSetting_Slider : public UKRUserSetting_ValueSelector
{
	GENERATED_BODY()

public:
	UClass* GetValueSelectorWidgetClass() const override;
	EOptionType GetOptionType() const override { return EOptionType::OT_Slider; }
	FVariant GetDefaultValue() const override;

	UPROPERTY( EditAnywhere, Category = "Option" )
	float MinValue = 0.f;

	UPROPERTY( EditAnywhere, Category = "Option" )
	float MaxValue = 0.f;

	UPROPERTY( EditAnywhere, Category = "Option" )
	float MinDisplayValue = 0.f;

	UPROPERTY( EditAnywhere, Category = "Option" )
	float MaxDisplayValue = 0.f;

	UPROPERTY( EditAnywhere, Category = "Option" )
	int32 MaxFractionalDigits = 0;

	UPROPERTY( EditAnywhere, Category = "Option" )
	bool ShowZeroAsOff = false;

	/** The slider's default value, in display units. */
	UPROPERTY( EditAnywhere, Category = "Option" )
	float DefaultSliderValue = 0.f;
};

/** The selector of a setting that supplies its own widget. */
UCLASS()
class TESSELLARIS_API UKRUserSetting_Custom : public UKRUserSetting_ValueSelector
{
	GENERATED_BODY()
};
