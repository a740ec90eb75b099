/*
 * Builds the widgets of the options menu and groups them by category and sub-category. The first
 * pass over the settings creates a row for each visible one, stores it in the apply type and files
 * it in its group; the second links the rows of sub options to those of their parents. Groups
 * appear in the order in which their first visible setting occurs in the map, so the caller's
 * order shapes the menu. The overload with a world context works out the visibility flags and then
 * calls the other one.
 */
#include "Settings/KROptionsLibrary.h"

#include "Engine/Engine.h"
#include "KRLogCategories.h"
#include "CoreGlobals.h"
#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KROptionsSettings.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include "Settings/KRUserSettingCategory.h"

/** Returns the list of rows for a setting's sub-category. Adds the category and the sub-category where they are missing. */
static TArray<TObjectPtr<UUserWidget>>& FindOrAddRowList( TArray<FUserSettingCategoryMapping>& mappings, const UKRUserSetting& setting )
{
	// Groups are matched by class, so settings without a category share one group whose class is
	// null.
	FUserSettingCategoryMapping* Category = mappings.FindByPredicate(
		[ &setting ]( const FUserSettingCategoryMapping& mapping ) { return mapping.Category.Get() == setting.CategoryClass.Get(); } );
	if( !Category )
	{
		Category = &mappings.AddDefaulted_GetRef();
		Category->Category = setting.CategoryClass;
	}
	FUserSettingSubCategoryMapping* SubCategory = Category->SubCategories.FindByPredicate(
		[ &setting ]( const FUserSettingSubCategoryMapping& mapping ) { return mapping.SubCategory.Get() == setting.SubCategoryClass.Get(); } );
	if( !SubCategory )
	{
		SubCategory = &Category->SubCategories.AddDefaulted_GetRef();
		SubCategory->SubCategory = setting.SubCategoryClass;
	}
	// The reference points into nested arrays. Another call may add a group and move them, so it
	// has to be used before the next call.
	return SubCategory->SettingWidgets;
}

TArray<FUserSettingCategoryMapping> UKROptionsLibrary::GetCategorizedUserSettingsWidgets( ESettingVisiblityDisqualifier disqualifiers,
	UUserWidget* owningWidget, const TScriptInterface<IKROptionInterface>& optionInterface, const TMap<FString, UKRUserSettingApplyType*>& userSettings )
{
	TArray<FUserSettingCategoryMapping> Mappings;
	for( const TPair<FString, UKRUserSettingApplyType*>& Entry : userSettings )
	{
		UKRUserSetting* const Setting = Entry.Value->UserSetting;
		Entry.Value->SetOptionRowWidget( nullptr ); // An earlier menu may have shown a setting that is hidden now.
		if( Setting->ShouldShowInCurrentConfig( disqualifiers ) )
		{
			UKRDynamicOptionsRow* const Row = SetupUserSetting( owningWidget, Setting, optionInterface );
			// The apply type carries the row over to the second pass, which finds it there through
			// the parent's StrId.
			Entry.Value->SetOptionRowWidget( Row );
			FindOrAddRowList( Mappings, *Setting ).Add( Row );
		}
	}

	// Linking waits until the rows have been created, so a sub option may come before its parent
	// in the map.
	for( const TPair<FString, UKRUserSettingApplyType*>& Entry : userSettings )
	{
		const UKRUserSetting* const Parent = Entry.Value->UserSetting->SubOptionTo;
		// The parent is null for top-level settings, and the lookup gives null if the parent is
		// not in this map. Both are skipped without a message.
		const UKRUserSettingApplyType* const ParentApplyType = Parent ? userSettings.FindRef( Parent->StrId ) : nullptr;
		if( !ParentApplyType )
		{
			continue;
		}
		UKRDynamicOptionsRow* const ParentRow = ParentApplyType->GetOptionRowWidget();
		UKRDynamicOptionsRow* const Row = Entry.Value->GetOptionRowWidget();
		if( ParentRow && Row )
		{
			ParentRow->AddSubOption( Row );
			continue;
		}
		// This is reached when one of the two has no row, for example when a visible sub option
		// has a parent that is hidden in the current configuration.
		UE_LOG( LogUserSetting, Warning,
			TEXT( "Invalid option row when adding sub option - parent setting: %s, parent widget: %s, sub option setting: %s, sub option widget: %s" ),
			*Parent->StrId, ParentRow ? TEXT( "valid" ) : TEXT( "nullptr" ), *Entry.Value->GetKey(), Row ? TEXT( "valid" ) : TEXT( "nullptr" ) );
	}
	return Mappings;
}

TArray<FUserSettingCategoryMapping> UKROptionsLibrary::GetCategorizedUserSettingsWidgets( UObject* worldContext, UUserWidget* owningWidget,
	const TScriptInterface<IKROptionInterface>& optionInterface, const TMap<FString, UKRUserSettingApplyType*>& userSettings )
{
	// With ReturnNull an unusable context gives a null world instead of an assertion.
	// GetVisibilityDisqualifiers accepts null.
	UWorld* const World = GEngine->GetWorldFromContextObject( worldContext, EGetWorldErrorMode::ReturnNull );
	return GetCategorizedUserSettingsWidgets( UKRUserSetting::GetVisibilityDisqualifiers( World ), owningWidget, optionInterface, userSettings );
}

UKRDynamicOptionsRow* UKROptionsLibrary::SetupUserSetting(
	UUserWidget* owningWidget, UKRUserSetting* userSetting, const TScriptInterface<IKROptionInterface>& optionInterface )
{
	if( !owningWidget )
	{
		UE_LOG( LogConfig, Error, TEXT( "Invalid owning widget provided. An owning widget is needed" ) );
		return nullptr;
	}
	// The row class is a soft reference in the project settings, so the first use may block while
	// it loads. An unset or unloadable class gives null.
	UClass* const RowClass = GetDefault<UKROptionsSettings>()->mOptionRowWidgetClass.LoadSynchronous();
	if( !RowClass )
	{
		UE_LOG( LogConfig, Error, TEXT( "Invalid option row widget class" ) );
		return nullptr;
	}
	UKRDynamicOptionsRow* const Row = CreateWidget<UKRDynamicOptionsRow>( owningWidget, RowClass );
	if( Row )
	{
		// The row receives its setting before it is returned, so the callers file and link an
		// initialized row.
		Row->InitOptionRow( userSetting, optionInterface );
	}
	return Row;
}
