/*
 * Lists the games that friends of the local user are in, and joins a game by session id or
 * address. SetLocalUser feeds present friends directly and later ones by delegate into
 * UpdateFriendSession, which keeps two maps in step: friend to session, and session to its friends
 * and list row. JoinCustomGame tries the text as a session id, then as an address; both routes
 * finish later, in StartJoining or ReportJoinError, if the view model still exists. The game
 * instance is reached through mLocalUser, so it must be set before joining.
 */
#include "UI/KRJoinableGamesViewModel.h"

#include "Async/Async.h"
#include "Blueprint/UserWidget.h"
#include "CommonSessionSubsystem.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"
#include "LocalUserInfo.h"
#include "NativeGameplayTags.h"
#include "OnlineFriend.h"
#include "SocketSubsystem.h"
#include "UI/KRSessionInformationModel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJoinableGamesViewModel )

UE_DEFINE_GAMEPLAY_TAG_STATIC( FindSessionFailureTag, "Online.Error.FindSessionFailure" )

void UKRJoinableGamesViewModel::SetLocalUser( ULocalUserInfo* localUser )
{
	if( !IsValid( localUser ) )
	{
		return;
	}
	mLocalUser = localUser;
	localUser->BindOnFriendAddedDelegate( ULocalUserInfo::FOnFriendEvent::FDelegate::CreateUObject( this, &UKRJoinableGamesViewModel::FriendAdded ) );
	localUser->BindOnFriendRemovedDelegate( ULocalUserInfo::FOnFriendEvent::FDelegate::CreateUObject( this, &UKRJoinableGamesViewModel::FriendRemoved ) );
	// The delegates cover later changes; friends who are already there go through the same path by
	// hand.
	for( UOnlineFriend* const Friend : localUser->GetFriends() )
	{
		FriendAdded( Friend );
	}
}

void UKRJoinableGamesViewModel::FriendAdded( UOnlineFriend* onlineFriend )
{
	UpdateFriendSession( onlineFriend, onlineFriend->GetGameSession() );
	onlineFriend->AddFieldValueChangedDelegate( UE::FieldNotification::FFieldId( TEXT( "GameSession" ) ),
		FFieldValueChangedDelegate::CreateUObject( this, &UKRJoinableGamesViewModel::FriendGameSessionChanged ) );
}

void UKRJoinableGamesViewModel::FriendRemoved( UOnlineFriend* onlineFriend )
{
	// Otherwise the next session of a former friend would be listed.
	onlineFriend->RemoveAllFieldValueChangedDelegates( this );
	UpdateFriendSession( onlineFriend, nullptr );
}

void UKRJoinableGamesViewModel::FriendGameSessionChanged( UObject* object, UE::FieldNotification::FFieldId field )
{
	if( UOnlineFriend* const Friend = Cast<UOnlineFriend>( object ); IsValid( Friend ) )
	{
		UpdateFriendSession( Friend, Friend->GetGameSession() );
	}
}

// Moves a friend from his former session to the given one, or just takes him out if that is null.
// A row belongs to a session, not to a friend: if A and then B enter S, A's arrival creates the
// row, B only joins Entry.Friends, and the row goes when the last of them leaves.
void UKRJoinableGamesViewModel::UpdateFriendSession( UOnlineFriend* onlineFriend, USessionInformation* session )
{
	if( USessionInformation* const Previous = mFriendSessionMap.FindRef( onlineFriend ) )
	{
		// A notification without a real change must not drop and recreate the row.
		if( Previous == session )
		{
			return;
		}
		RemoveFriendFromSession( onlineFriend, Previous );
	}
	if( !IsValid( session ) )
	{
		return;
	}
	mFriendSessionMap.Add( onlineFriend, session );
	FOnlineSessionInfoCache& Entry = mJoinableOnlineSessions.FindOrAdd( session );
	Entry.Friends.Add( onlineFriend );
	if( !Entry.SessionInfoModel )
	{
		Entry.SessionInfoModel = NewObject<UKRSessionInformationModel>( this );
		Entry.SessionInfoModel->SetOnlineSessionInfo( session );
		AddListEntry( nullptr, Entry.SessionInfoModel );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mListEntries );
	}
}

void UKRJoinableGamesViewModel::RemoveFriendFromSession( UOnlineFriend* onlineFriend, USessionInformation* session )
{
	mFriendSessionMap.Remove( onlineFriend );
	// FindChecked relies on the maps agreeing: a session stored in mFriendSessionMap has an entry
	// in mJoinableOnlineSessions until its last friend leaves.
	FOnlineSessionInfoCache& Entry = mJoinableOnlineSessions.FindChecked( session );
	Entry.Friends.Remove( onlineFriend );
	if( Entry.Friends.IsEmpty() )
	{
		const UObject* const Model = Entry.SessionInfoModel;
		// The model identifies the row. Entry refers into the map, so it must not be used after
		// the Remove below.
		mListEntries.RemoveAll( [ Model ]( const UKRGenericListItemDescriptor* row ) { return row->mObject == Model; } );
		mJoinableOnlineSessions.Remove( session );
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mListEntries );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Joining

UGameInstance* UKRJoinableGamesViewModel::GetUserGameInstance() const { return mLocalUser->GetSubsystem()->GetGameInstance(); }

void UKRJoinableGamesViewModel::JoinCustomGame( APlayerController* playerController, const FString& sessionIdStr )
{
	if( !IsValid( mLocalUser ) )
	{
		return;
	}
	const UCommonSessionSubsystem* const Sessions = GetUserGameInstance()->GetSubsystem<UCommonSessionSubsystem>();
	const UE::Online::FOnlineSessionId SessionId = Sessions->MakeOnlineSessionId( sessionIdStr );
	if( !SessionId.IsValid() )
	{
		JoinByAddress( playerController, sessionIdStr );
		return;
	}
	Sessions->ResolveOnlineSession( mLocalUser, SessionId )
		.Next(
			[ Self = TWeakObjectPtr<ThisClass>( this ), Player = TWeakObjectPtr<APlayerController>( playerController ) ]( USessionInformation* session )
			{
				// The answer may come after the view model or the controller is gone, hence the
				// weak pointers.
				if( Self.IsValid() && IsValid( session ) )
				{
					Self->StartJoining( { Player, session, FString() } );
				}
				else if( Self.IsValid() )
				{
					Self->ReportJoinError( TEXT( "Could not resolve online session." ) );
				}
			} );
}

void UKRJoinableGamesViewModel::JoinByAddress( APlayerController* playerController, const FString& address )
{
	const FURL DefaultURL;
	const FURL URL( &DefaultURL, *address, TRAVEL_Absolute );
	if( !URL.Valid )
	{
		ReportJoinError( TEXT( "Not a valid session id or address." ) );
		return;
	}
	// The lookup only shows whether the host can be found. The join gets the address as typed and
	// a null session, whereas JoinCustomGame passes a session and an empty address.
	const auto OnResolved = [ Self = TWeakObjectPtr<ThisClass>( this ), Params = FSessionJoinParams{ playerController, nullptr, address } ]( bool isFound )
	{
		if( Self.IsValid() && isFound )
		{
			Self->StartJoining( Params );
		}
		else if( Self.IsValid() )
		{
			Self->ReportJoinError( TEXT( "Cannot resolve address info." ) );
		}
	};
	// Only the host is looked up: host:7777 asks for host. The callback may run on another thread,
	// so just a flag is carried to the game thread, where OnResolved may use UObjects.
	ISocketSubsystem::Get()->GetAddressInfoAsync( [ OnResolved ]( FAddressInfoResult result )
		{ AsyncTask( ENamedThreads::GameThread, [ OnResolved, IsFound = !result.Results.IsEmpty() ] { OnResolved( IsFound ); } ); }, *URL.Host );
}

void UKRJoinableGamesViewModel::StartJoining( const FSessionJoinParams& params ) const
{
	USessionMigrationSequence* const Sequence = GetUserGameInstance()->GetSubsystem<UCommonSessionSubsystem>()->CreateSessionJoiningSequence( params );
	if( IsValid( Sequence ) )
	{
		Sequence->Start();
	}
}

// Session and address failures share one tag; only the message tells them apart.
void UKRJoinableGamesViewModel::ReportJoinError( const TCHAR* message ) const
{
	FGameplayEvent Event;
	Event.Tag = FindSessionFailureTag;
	Event.StringValue = message;
	GetUserGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->DispatchGameplayEvent( Event );
}
