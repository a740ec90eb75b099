/*
 * Turns the settings of a session to be created into summary rows, one for each row of a data
 * table. The row models are created once, in PostInitProperties, and later settings are handed to
 * those models instead of rebuilding the list.
 */
#include "UI/KRSessionCreationSummaryModel.h"

#include "Blueprint/UserWidget.h"
#include "Online/KROnlineIntegrationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSessionCreationSummaryModel )

// One direction and the count are enough to compare the options: if a has A=1 and b has A=1 and
// B=2, the loop passes but 1 differs from 2.
static bool DescribeSameSession( const FCommonSessionCreationSettings& a, const FCommonSessionCreationSettings& b )
{
	for( const auto& Option : a.URLOptions )
	{
		const FString* const Other = b.URLOptions.Find( Option.Key );
		if( !Other || *Other != Option.Value )
		{
			return false;
		}
	}
	return a.URLOptions.Num() == b.URLOptions.Num() && a.SessionDefinition == b.SessionDefinition && a.ProfileName == b.ProfileName
		&& a.MapAssetPath == b.MapAssetPath && a.MaxNumPlayers == b.MaxNumPlayers && a.HostingUser == b.HostingUser;
}

void UKRSessionCreationSummaryItemModel::SetSessionCreationSettings_Implementation( const FCommonSessionCreationSettings& settings ) {}

void UKRSessionCreationSummaryModel::PostInitProperties()
{
	Super::PostInitProperties();
	// The class default object is a template, so it gets no rows.
	if( !HasAnyFlags( RF_ClassDefaultObject ) )
	{
		RefillList( [ this ] { CreateModelFields(); } );
	}
}

void UKRSessionCreationSummaryModel::CreateModelFields()
{
	const UDataTable* const Table = UKROnlineIntegrationSettings::Get()->GetSessionValidationRowDescTable();
	for( const FSessionValidationInfoRowDescriptor* const Row : GetTableRows<FSessionValidationInfoRowDescriptor>( Table ) )
	{
		UKRSessionCreationSummaryItemModel* Item = nullptr;
		if( UClass* const ModelClass = Row->ModelClass.LoadSynchronous() )
		{
			Item = NewObject<UKRSessionCreationSummaryItemModel>( this, ModelClass );
			Item->SetSessionCreationSettings( mSessionCreationSettings );
		}
		// A row without a model class still gets its widget, with a null item.
		AddListEntry( Row->WidgetClass, Item );
	}
}

void UKRSessionCreationSummaryModel::SetSessionCreationSettings( const FCommonSessionCreationSettings& settings )
{
	// Equal settings neither notify bindings nor reach the rows.
	if( DescribeSameSession( mSessionCreationSettings, settings ) )
	{
		return;
	}
	mSessionCreationSettings = settings;
	UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mSessionCreationSettings );
	for( const UKRGenericListItemDescriptor* const Row : mListEntries )
	{
		// Rows that were added without a model are skipped here.
		if( UKRSessionCreationSummaryItemModel* const Item = Cast<UKRSessionCreationSummaryItemModel>( Row->mObject ); IsValid( Item ) )
		{
			Item->SetSessionCreationSettings( mSessionCreationSettings );
		}
	}
}
