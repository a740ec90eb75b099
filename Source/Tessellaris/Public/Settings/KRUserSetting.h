#pragma once

#include "Engine/DataAsset.h"
#include "Misc/EnumClassFlags.h"
#include "Misc/Variant.h"
#include "Settings/KROptionTypes.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRUserSetting.generated.h"

class IKROptionInterface;
class UKROptionsValueController;
class UKRUserSettingApplyType;
class UKRUserSettingCategory;
class UKRUserSetting_ValueSelector;
class UWorld;

/** The conditions under which a setting is hidden. */
UENUM( BlueprintType, meta=(Bitflags, UseEnumValuesAsMaskValuesInEditor="true") )
enum class ESettingVisiblityDisqualifier : uint8
{
	USAD_None = 0,
	USAD_NotOnServer = 1,
	USAD_NotOnClient = 2,
	USAD_NotInMainMenu = 4,
	USAD_NotInGame = 8,
	USAD_NotForVulkan = 16,
	USAD_DedicatedServerOnly = 32,
	USAD_DedicatedServerUIOnly = 64
};
ENUM_CLASS_FLAGS( ESettingVisiblityDisqualifier )

/** Why a setting cannot be edited. */
UENUM( BlueprintType, meta=(Bitflags, UseEnumValuesAsMaskValuesInEditor="true") )
enum class ESettingEditabilityDisqualifier : uint8
{
	USED_None = 0,
	USED_NonReversible = 1 // Once chosen, the value cannot be changed back.
};
ENUM_CLASS_FLAGS( ESettingEditabilityDisqualifier )

/** How old assets name the store that a setting belongs to. */
UENUM( BlueprintType )
enum class EUserSettingManagers : uint8
{
	USM_OptionsMenu,
	USM_Advanced,
	USM_PhotoMode,
	USM_None
};

/** The asset that defines a setting: its key, its position in the menu, its default, and how a change takes effect. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRUserSetting : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	UKRUserSetting();

	void PostLoad() override;
	void Serialize( FArchive& Ar ) override;

	FOptionRowData ToOptionRowData() const;

	/** Returns all visibility disqualifiers that apply in the world. */
	static ESettingVisiblityDisqualifier GetVisibilityDisqualifiers( UWorld* world );
	bool ShouldShowInCurrentConfig( ESettingVisiblityDisqualifier disqualifiers ) const;
	bool ShouldShowInBuild() const { return ShowInBuilds >= EIncludeInBuilds::IIB_PublicBuilds; }
	bool HasVisibilityDisqualifier( ESettingVisiblityDisqualifier disqualifiers ) const { return ( VisibilityDisqualifiers & uint8( disqualifiers ) ) != 0; }
	bool HasEditabilityDisqualifier( ESettingEditabilityDisqualifier disqualifiers ) const
	{
		return ( EditabilityDisqualifiers & uint8( disqualifiers ) ) != 0;
	}

	/** Returns the default value; an empty variant if there is none. */
	FVariant GetDefaultValue() const;
	/** Returns the store that holds the setting in this world, or null. */
	IKROptionInterface* GetPrimaryOptionInterface( UWorld* world ) const;
	/** Returns the widget class that edits the setting, or null. */
	UClass* GetValueSelectorWidgetClass() const;
	/** Returns whether a console variable of the same name mirrors the value and can change it. */
	bool ShouldUseCVar() const { return UseCVar || bRelevantForDedicatedServer; }
	bool IsDedicatedServerRelevant() const { return bRelevantForDedicatedServer; }

	/** The key, written like the name of a console variable: "KR.FOV". */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	FString StrId;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	bool UseCVar = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	bool bRelevantForDedicatedServer = false;

	/** The help text of the console variable. If empty, the tooltip is used. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	FString DocString;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	FText DisplayName;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	FText ToolTip;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	TSubclassOf<UKRUserSettingCategory> CategoryClass;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	TSubclassOf<UKRUserSettingCategory> SubCategoryClass;

	/** The position in the menu; lower values come first. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	float MenuPriority = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	bool IsSettingSessionWide = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	TSoftClassPtr<UKRUserSettingApplyType> ApplyType;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Setting" )
	TObjectPtr<UKRUserSetting_ValueSelector> ValueSelector;

	/** A widget class that replaces the value selector's own. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	TSoftClassPtr<UKROptionsValueController> CustomValueSelectorWidget;

	/** The class of the store that holds the setting. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting", meta=(MustImplement="/Script/Tessellaris.KROptionInterface") )
	TObjectPtr<UClass> ManagerTypeAvailability;

	UPROPERTY( EditAnywhere, Category = "Setting", meta=(Bitmask, BitmaskEnum="/Script/Tessellaris.ESettingVisiblityDisqualifier") )
	uint8 VisibilityDisqualifiers = 0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting", meta=(Bitmask, BitmaskEnum="/Script/Tessellaris.ESettingEditabilityDisqualifier") )
	uint8 EditabilityDisqualifiers = 0;

	/** The setting that this one is shown below. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Setting" )
	TObjectPtr<UKRUserSetting> SubOptionTo;

	UPROPERTY( EditAnywhere, Category = "Setting" )
	EIncludeInBuilds ShowInBuilds = EIncludeInBuilds::IIB_Development;

	/** Read from old assets only; ManagerTypeAvailability has replaced it. */
	UPROPERTY()
	EUserSettingManagers ManagerAvailability = EUserSettingManagers::USM_None;
};
