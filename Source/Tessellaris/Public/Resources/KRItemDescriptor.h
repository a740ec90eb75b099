#pragma once

#include "CoreMinimal.h"
#include "Math/Interval.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPtr.h"
#include "KRItemDescriptor.generated.h"

class UKRCategory;
class UKRInventorySettingsWidget;
class UKRItemDescriptor;
class UKRQuickSwitchGroup;
class UKRScannableDetails;
class UKRSchematic;
class UMaterialInterface;
class UStaticMesh;
class UTexture2D;

/** The physical form of an item. Liquids and gases are counted in thousandths. */
UENUM( BlueprintType )
enum class EResourceForm : uint8
{
	RF_INVALID,
	RF_SOLID,
	RF_LIQUID,
	RF_GAS,
	RF_HEAT,
	RF_LAST_ENUM UMETA( Hidden ),
};

/** How many items fit in one slot. The resource settings map each size to a number. */
UENUM( BlueprintType )
enum class EStackSize : uint8
{
	SS_ONE,
	SS_SMALL,
	SS_MEDIUM,
	SS_BIG,
	SS_HUGE,
	SS_FLUID,
	SS_LAST_ENUM UMETA( Hidden ),
};

UENUM( BlueprintType )
enum class EGasType : uint8
{
	GT_NORMAL,
	GT_ENERGY,
	GT_LAST_ENUM UMETA( Hidden ),
};

/** What kind of thing a scanner finds. */
UENUM( BlueprintType )
enum class EScannableActorType : uint8
{
	RTWOT_Default,
	RTWOT_WeakSignal,
	RTWOT_Fauna,
	RTWOT_Flora,
};

UENUM( BlueprintType )
enum class EDescriptorStatBarType : uint8
{
	DSBT_Damage,
	DSBT_EnergyEfficiency,
};

UENUM( BlueprintType )
enum class ECompatibleItemType : uint8
{
	CIT_OTHER,
	CIT_AMMO,
	CIT_FUEL,
	CIT_WEAPON,
	CIT_FILTER,
};

/** A bar that shows how good an item is at something. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDescriptorStatBar
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Item" )
	EDescriptorStatBarType DescriptorStatBarType = EDescriptorStatBarType::DSBT_Damage;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Item" )
	int32 Value = 0;
};

/** Items that an item works with. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCompatibleItemDescriptors
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Item" )
	ECompatibleItemType CompatibleItemType = ECompatibleItemType::CIT_OTHER;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Item" )
	TArray<TSubclassOf<UKRItemDescriptor>> CompatibleItemDescriptors;
};

/** An amount of one item class that drops as loot. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FItemDrop
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item" )
	FInt32Interval NumItems{ 0, 0 };

	/** Picks a random amount; the same seed gives the same amount. */
	int32 GetRandomItemAmount( uint32 seed ) const;
};

/** Loot that drops only with a certain probability. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FItemDropWithChance
{
	GENERATED_BODY()

	/** The probability of the drop, from 0 (never) to 1 (always). */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item" )
	float DropChance = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Item" )
	FItemDrop Drop;

	/** Decides at random whether the loot drops; the same seed gives the same result. */
	bool ShouldDrop( uint32 seed ) const;
};

/**
 * Describes a type of item. Each type is a subclass whose default object holds the values. Only ammunition has other instances.
 * 
 * The static functions may be called from any thread unless noted. For a null or invalid class, they log it and return a neutral value.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRItemDescriptor : public UObject
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;
	void Serialize( FArchive& ar ) override;

	// --- Basic properties ---

	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static EResourceForm GetForm( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static EGasType GetGasType( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the energy of one item burnt as fuel, in megajoules. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static float GetEnergyValue( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static float GetRadioactiveDecay( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns how many items fit in one slot; -1 for an invalid class, or while the resource settings have no number for its stack size. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static int32 GetStackSize( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the stack size in the units that players see. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static float GetStackSizeConverted( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static bool CanBeDiscarded( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static bool RememberPickUp( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static bool IsAlienItem( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns whether the item can lie in the world and on conveyors. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static bool CanItemBePickedup( TSubclassOf<UKRItemDescriptor> inClass );
	static bool CanItemBePickedup( const UKRItemDescriptor* inDescriptor ) { return inDescriptor && inDescriptor->CanItemBePickedupInternal(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static bool NeedsPickupMapMarker( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static TArray<FCompatibleItemDescriptors> GetCompatibleItemDescriptors( TSubclassOf<UKRItemDescriptor> inClass );

	// --- Names and looks ---

	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FText GetItemName( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the description, with the input actions that it names replaced by the first player's keys. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FText GetItemDescription( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FText GetAbbreviatedDisplayName( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the big icon, despite its name. Only GetSmallIconFromInstance returns the small one. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static UTexture2D* GetSmallIcon( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static UTexture2D* GetBigIcon( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the crosshair material, loading it if necessary. Game thread only. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static UMaterialInterface* GetCrosshairMaterial( TSubclassOf<UKRItemDescriptor> inClass );
	/** Returns the mesh shown on conveyors and in the world. May load the default item mesh, so game thread only. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static UStaticMesh* GetItemMesh( TSubclassOf<UKRItemDescriptor> inClass );
	/** Appends the item's stat bars to out_DescriptorStatBars. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static void GetDescriptorStatBars( TSubclassOf<UKRItemDescriptor> inClass, TArray<FDescriptorStatBar>& out_DescriptorStatBars );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static void GetInventorySettingsWidget( TSubclassOf<UKRItemDescriptor> inClass, TSubclassOf<UKRInventorySettingsWidget>& out_InventorySettingsWidget );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FColor GetFluidColor( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FLinearColor GetFluidColorLinear( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FColor GetGasColor( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static FLinearColor GetGasColorLinear( TSubclassOf<UKRItemDescriptor> inClass );

	// --- Order in menus ---

	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static TSubclassOf<UKRCategory> GetCategory( TSubclassOf<UKRItemDescriptor> inClass );
	/** Appends the item's sub-categories to out_subCategories. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static void GetSubCategories( TSubclassOf<UKRItemDescriptor> inClass, TArray<TSubclassOf<UKRCategory>>& out_subCategories );
	/** Returns the item's sub-categories that derive from outputCategoryClass. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static TArray<TSubclassOf<UKRCategory>> GetSubCategoriesOfClass( TSubclassOf<UKRItemDescriptor> inClass, TSubclassOf<UKRCategory> outputCategoryClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static TSubclassOf<UKRQuickSwitchGroup> GetQuickSwitchGroup( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	static float GetMenuPriority( TSubclassOf<UKRItemDescriptor> inClass );

	// --- Scanners ---

	/** Returns the actor class that a scanner looks for, loading it if necessary. Game thread only. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static TSubclassOf<AActor> GetClassToScanFor( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static TSubclassOf<UKRScannableDetails> GetCustomScannableDetails( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static EScannableActorType GetScannableActorType( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static TSubclassOf<UKRSchematic> GetRequiredSchematicToScan( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static FText GetScannerDisplayText( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Scanning" )
	static FColor GetScannerLightColor( TSubclassOf<UKRItemDescriptor> inClass );

	// --- Getters for scripts that hold a default object instead of a class ---

	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	FText GetItemNameFromInstance() const { return GetItemNameInternal(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	FString GetItemNameFromInstanceAsString() const { return GetItemNameInternalAsString(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	FText GetItemDescriptionFromInstance() const { return GetItemDescriptionInternal(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	UTexture2D* GetSmallIconFromInstance() const { return Internal_GetSmallIcon(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	UTexture2D* GetBigIconFromInstance() const { return Internal_GetBigIcon(); }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	TSubclassOf<UKRCategory> GetCategoryFromInstance() const { return mCategory; }
	UFUNCTION( BlueprintPure, Category = "Descriptor|Item" )
	void GetSubCategoriesFromInstance( TArray<TSubclassOf<UKRCategory>>& out_subCategories ) const { out_subCategories.Append( mSubCategories ); }

protected:
	virtual FText GetItemNameInternal() const { return mDisplayName; }
	virtual FString GetItemNameInternalAsString() const { return mDisplayName.ToString(); }
	virtual FText GetItemDescriptionInternal() const { return mDescription; }
	virtual UTexture2D* Internal_GetSmallIcon() const { return mSmallIcon; }
	virtual UTexture2D* Internal_GetBigIcon() const { return mPersistentBigIcon; }
	virtual bool CanItemBePickedupInternal() const { return mForm == EResourceForm::RF_SOLID; }

	/** False for descriptors whose name and description come from another class. */
	UPROPERTY( Transient )
	bool mUseDisplayNameAndDescription = true;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	FText mDescription;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	FText mAbbreviatedDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	EStackSize mStackSize = EStackSize::SS_MEDIUM;

	/** Whether the item may be put into the trash slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	bool mCanBeDiscarded = true;

	/** Whether the session records that an item of this class has been picked up. */
	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	bool mRememberPickUp = false;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	float mEnergyValue = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	float mRadioactiveDecay = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	EResourceForm mForm = EResourceForm::RF_SOLID;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	EGasType mGasType = EGasType::GT_NORMAL;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TObjectPtr<UTexture2D> mSmallIcon;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TObjectPtr<UTexture2D> mPersistentBigIcon;

	/** The crosshair shown while the item is held. */
	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TSoftObjectPtr<UMaterialInterface> mCrosshairMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TArray<FDescriptorStatBar> mDescriptorStatBars;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	bool mIsAlienItem = false;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TSubclassOf<UKRInventorySettingsWidget> mInventorySettingsWidget;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TObjectPtr<UStaticMesh> mConveyorMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TSubclassOf<UKRCategory> mCategory;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TArray<TSubclassOf<UKRCategory>> mSubCategories;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TSubclassOf<UKRQuickSwitchGroup> mQuickSwitchGroup;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	float mMenuPriority = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	FColor mFluidColor = FColor( 255, 255, 255, 0 );

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	FColor mGasColor = FColor( 255, 255, 255, 0 );

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	TArray<FCompatibleItemDescriptors> mCompatibleItemDescriptors;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	TSoftClassPtr<AActor> mClassToScanFor;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	TSubclassOf<UKRScannableDetails> mCustomScannableDetails;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	EScannableActorType mScannableType = EScannableActorType::RTWOT_Default;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	TSubclassOf<UKRSchematic> mRequiredSchematicToScan;

	/** Whether scanners show mScannerDisplayText instead of the item's name. */
	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	bool mShouldOverrideScannerDisplayText = false;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	FText mScannerDisplayText;

	UPROPERTY( EditDefaultsOnly, Category = "Scanning" )
	FColor mScannerLightColor = FColor( 0, 0, 0, 0 );

	UPROPERTY( EditDefaultsOnly, Category = "Item" )
	bool mNeedsPickUpMarker = false;

public:
	/** The points that the resource sink gives for the item. */
	UPROPERTY()
	int32 mResourceSinkPoints = 0;

private:
	/** The cached result of GetStackSize. Any thread may fill it, since all compute the same number. */
	UPROPERTY( Transient )
	mutable int32 mCachedStackSize = INDEX_NONE;
};
