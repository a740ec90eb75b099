/*
 * Finds the setting assets that belong to a store and delivers their apply types in menu order.
 * GatherUserSettings chooses the class to filter by, MakeSettings queries the asset registry and
 * obtains an apply type per matching asset, and two sorts arrange the result. The order is handed
 * on through the insertion order of the output map, where a top-level setting is directly followed
 * by its sub options.
 */
#include "Settings/KROptionsLibrary.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include "Settings/KRUserSettingCategory.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KROptionsLibrary )

namespace
{
	/** A setting on its way into the menu. */
	struct FGatheredSetting
	{
		UKRUserSettingApplyType* ApplyType;
		const UKRUserSetting* Asset;
		float CategoryPriority;
		float SubCategoryPriority;

		// Members are initialized in the order of their declaration, so ApplyType and Asset have
		// to stay declared above the two priorities, which read Asset.
		explicit FGatheredSetting( UKRUserSettingApplyType* applyType )
			: ApplyType( applyType )
			, Asset( applyType->UserSetting )
			, CategoryPriority( GetPriority( Asset->CategoryClass ) )
			, SubCategoryPriority( GetPriority( Asset->SubCategoryClass ) )
		{}

		// Without a category the priority is 0, which sorts after negative priorities and before
		// positive ones.
		static float GetPriority( TSubclassOf<UKRUserSettingCategory> category ) { return category ? UKRCategory::GetMenuPriority( category ) : 0.f; }
	};

	void SortByPriorityAndName( TArray<FGatheredSetting>& Settings )
	{
		// Lower priorities come first, and equal ones are ordered by display name. B with 1, A
		// with 1 and C with 0 end up as C, A, B.
		Settings.Sort(
			[]( const FGatheredSetting& A, const FGatheredSetting& B )
			{
				return A.Asset->MenuPriority != B.Asset->MenuPriority ? A.Asset->MenuPriority < B.Asset->MenuPriority
																	  : A.Asset->DisplayName.CompareTo( B.Asset->DisplayName ) < 0;
			} );
	}

	void SortByCategory( TArray<FGatheredSetting>& Settings )
	{
		// The stable sort keeps the order made by SortByPriorityAndName wherever this comparison
		// sees a tie, so that function has to run first. A plain Sort would lose the order by
		// name.
		Settings.StableSort(
			[]( const FGatheredSetting& A, const FGatheredSetting& B )
			{
				return A.Asset->CategoryClass.Get() != B.Asset->CategoryClass.Get() ? A.CategoryPriority < B.CategoryPriority
																					: A.SubCategoryPriority < B.SubCategoryPriority;
			} );
	}

	/** Those of the store; settings without a usable apply type are left out. */
	TArray<FGatheredSetting> MakeSettings( IKROptionInterface* Owner, const UClass* ManagerClass, bool OnlyDedicatedServerRelevant )
	{
		IAssetRegistry& Registry = FModuleManager::LoadModuleChecked<FAssetRegistryModule>( KRName::AssetRegistry ).Get();
		// During the initial scan a query returns only the assets found so far, so this blocks
		// until the registry is complete.
		if( Registry.IsLoadingAssets() )
		{
			Registry.WaitForCompletion();
		}
		TArray<FAssetData> Assets;
		Registry.GetAssetsByClass( UKRUserSetting::StaticClass()->GetClassPathName(), Assets, true );

		TArray<FGatheredSetting> Settings;
		for( const FAssetData& Data : Assets )
		{
			UKRUserSetting* const Asset = Data.IsValid() && !Data.IsRedirector() ? Cast<UKRUserSetting>( Data.GetAsset() ) : nullptr;
			// The manager class must be the asset's ManagerTypeAvailability or derive from it. An
			// asset that names no manager type belongs to no store.
			if( !Asset || !Asset->ManagerTypeAvailability || !ManagerClass->IsChildOf( Asset->ManagerTypeAvailability )
				|| ( OnlyDedicatedServerRelevant && !Asset->IsDedicatedServerRelevant() ) )
			{
				continue;
			}
			if( UKRUserSettingApplyType* const ApplyType = UKRUserSettingApplyType::GetUserSettingApplyType( Owner, Asset ) )
			{
				Settings.Emplace( ApplyType );
			}
		}
		return Settings;
	}
}

void UKROptionsLibrary::GatherUserSettings(
	IKROptionInterface* owner, TMap<FString, TObjectPtr<UKRUserSettingApplyType>>& out_userSettings, UClass* managerClass, bool onlyDedicatedServerRelevant )
{
	// Without an explicit class the owner's own class decides which assets match.
	const UClass* const ManagerClass = managerClass ? managerClass : owner->_getUObject()->GetClass();
	TArray<FGatheredSetting> Settings = MakeSettings( owner, ManagerClass, onlyDedicatedServerRelevant );
	UE_CLOG( Settings.Num() == 0, LogUserSetting, Warning, TEXT( "The content has no settings for %s" ), *ManagerClass->GetName() );

	// Sub options are copied out before they are removed from the main list. They follow their
	// parent, so their own category plays no part in the order.
	TArray<FGatheredSetting> SubOptions = Settings.FilterByPredicate( []( const FGatheredSetting& Setting ) { return Setting.Asset->SubOptionTo != nullptr; } );
	Settings.RemoveAll( []( const FGatheredSetting& Setting ) { return Setting.Asset->SubOptionTo != nullptr; } );
	SortByPriorityAndName( Settings );
	SortByCategory( Settings );
	SortByPriorityAndName( SubOptions );

	for( const FGatheredSetting& Setting : Settings )
	{
		out_userSettings.Add( Setting.Asset->StrId, Setting.ApplyType );
		for( const FGatheredSetting& SubOption : SubOptions )
		{
			// A sub option gets into the map only through a top-level parent. If its parent was
			// filtered out or is itself a sub option, it is left out.
			if( SubOption.Asset->SubOptionTo == Setting.Asset )
			{
				out_userSettings.Add( SubOption.Asset->StrId, SubOption.ApplyType );
			}
		}
	}
}
