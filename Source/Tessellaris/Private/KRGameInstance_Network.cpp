/*
 * Handles session joins and the encryption handshake for the game instance. JoinSession turns down
 * requests that cannot go ahead and loads the join widget for the others, while
 * OnJoinSessionComplete clears the state that marks a join as running. The encryption handlers
 * begin with a failure response and replace it when a dedicated server, or the stored data of the
 * pending connection, can supply a better one. The delegate gets its answer in either case.
 */
#include "KRGameInstance.h"

#include "Blueprint/UserWidget.h"
#include "Engine/PendingNetGame.h"
#include "KRLogCategories.h"
#include "Player/KRLocalPlayer.h"
#include "Server/KRDedicatedServerInterface.h"
#include "UI/KRUISettings.h"

namespace
{
	/** Keeps the widget for the join in memory from now on: loading it later would make the player wait twice. */
	void LoadJoinSessionWidget()
	{
		const TSoftClassPtr<UUserWidget>& WidgetSetting = GetDefault<UKRUISettings>()->mJoinSessionWidget;
		if( WidgetSetting.IsNull() || WidgetSetting.Get() )
		{
			return;
		}
		// This load blocks the calling thread, which is why it comes after the cheap checks for an
		// unset or already loaded class.
		UClass* WidgetClass = WidgetSetting.LoadSynchronous();
		if( WidgetClass && WidgetClass->IsChildOf( UUserWidget::StaticClass() ) )
		{
			WidgetClass->AddToRoot();
		}
	}
}

bool UKRGameInstance::JoinSession( ULocalPlayer* LocalPlayer, const FOnlineSessionSearchResult& SearchResult )
{
	if( !IsValid( LocalPlayer ) || !SearchResult.IsSessionInfoValid() )
	{
		return false;
	}
	if( mJoinSessionData.IsJoining )
	{
		UE_LOG( LogGame, Warning, TEXT( "Can't join another session while a session join is already in progress" ) );
		return false;
	}
	if( !LocalPlayer->GetCachedUniqueNetId().IsValid() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Can't join a session when I have no valid net id" ) );
		return false;
	}

	LoadJoinSessionWidget();
	UE_LOG( LogGame, Warning, TEXT( "The session %s cannot be joined, because no online service leads there" ), *SearchResult.GetSessionIdStr() );
	return true;
}

void UKRGameInstance::OnJoinSessionComplete( FName SessionName, EOnJoinSessionCompleteResult::Type Result )
{
	// JoinSession refuses every request while this flag is set, so it must be cleared after a
	// failed join as well, whatever Result says.
	mJoinSessionData.IsJoining = false;
	mJoinSessionData.LocalPlayer = nullptr;
}

void UKRGameInstance::ReceivedNetworkEncryptionToken( const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate )
{
	FEncryptionKeyResponse Response( EEncryptionResponse::Failure, TEXT( "Encryption not supported for Non-Dedicated Server connections" ) );
	if( IKRDedicatedServerInterface* DedicatedServer = GetDedicatedServerInterface() )
	{
		Response = DedicatedServer->ProcessEncryptionToken( EncryptionToken );
	}
	Delegate.ExecuteIfBound( Response );
}

void UKRGameInstance::ReceivedNetworkEncryptionAck( const FOnEncryptionKeyResponse& Delegate )
{
	FEncryptionKeyResponse Response( EEncryptionResponse::Failure, TEXT( "ReceivedNetworkEncryptionAck not supported for Non-Dedicated Server connections" ) );
	// The delegate is bound to the pending connection itself, and that is the way to the URL it
	// was opened with. With another bound object the failure from above stands.
	if( const UPendingNetGame* PendingGame = Cast<UPendingNetGame>( Delegate.GetUObject() ) )
	{
		// No token in the URL equals an empty stored one, but without a key there is nothing to encrypt with.
		const FString Token = PendingGame->URL.GetOption( TEXT( "EncryptionToken=" ), TEXT( "" ) );
		// The token is compared without regard to case, so "ab12" in the URL matches a stored
		// "AB12".
		const bool IsKeyKnown = Token.Equals( mPendingConnectionEncryptionData.EncryptionToken, ESearchCase::IgnoreCase )
			&& mPendingConnectionEncryptionData.EncryptionData.Key.Num() > 0;
		if( IsKeyKnown )
		{
			Response = FEncryptionKeyResponse( EEncryptionResponse::Success, FString() );
			Response.EncryptionData = mPendingConnectionEncryptionData.EncryptionData;
		}
		else
		{
			Response.ErrorMsg = TEXT( "Encryption Token provided does not have a valid encryption data associated with it" );
		}
	}
	Delegate.ExecuteIfBound( Response );
}

EEncryptionFailureAction UKRGameInstance::ReceivedNetworkEncryptionFailure( UNetConnection* Connection )
{
	IKRDedicatedServerInterface* DedicatedServer = GetDedicatedServerInterface();
	// Without a dedicated server interface, a failed handshake does not close the connection.
	return DedicatedServer ? DedicatedServer->GetEncryptionFailureAction() : EEncryptionFailureAction::AllowConnection;
}
