/*
 * Lists the profile rows that suit a local user. A new user or a new descriptor table refills the
 * list, and a table row is added if the user's tags and the platform's traits both meet its
 * requirements.
 */
#include "UI/KRUserProfileListModel.h"

#include "Blueprint/UserWidget.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameplayTagContainerViewModel.h"
#include "OnlineIntegrationSubsystem.h"
#include "OnlineUserInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserProfileListModel )

void UKRUserProfileListModel::SetLocalUserInfo( ULocalUserInfo* userInfo )
{
	// The macro returns true only if the value has changed, so setting the same user again does
	// not rebuild.
	if( UE_MVVM_SET_PROPERTY_VALUE( mUserInfo, userInfo ) )
	{
		RebuildList();
	}
}

void UKRUserProfileListModel::SetRowDescriptorTable( UDataTable* table )
{
	if( mRowDescTable != table )
	{
		mRowDescTable = table;
		RebuildList();
	}
}

void UKRUserProfileListModel::RebuildList()
{
	RefillList( [ this ] { AddProfileRows(); } );
}

void UKRUserProfileListModel::AddProfileRows()
{
	// Without a user the refilled list stays empty.
	if( !IsValid( mUserInfo ) )
	{
		return;
	}
	const UOnlineIntegrationSubsystem* const Online = mUserInfo->GetSubsystem()->GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>();
	const UGameplayTagContainerViewModel* const PlatformTraits = Online->GetOnlineIntegrationState()->GetTagContainer();
	const UGameplayTagContainerViewModel* const UserTags = mUserInfo->GetOnlineUserInfo()->GetTagContainer();
	for( const FUserProfileRowDesc* const Row : GetTableRows<FUserProfileRowDesc>( mRowDescTable ) )
	{
		if( UserTags->HasAllExact( Row->RequiredUserTags ) && PlatformTraits->HasAllExact( Row->RequiredPlatformTraits ) )
		{
			// The rows share the user as their item and differ in the widget that shows it.
			AddListEntry( Row->WidgetClass, mUserInfo );
		}
	}
}
