/*
 * Keeps two separate lists of errors for the user interface to fetch. Game errors are classes put
 * on a stack, so the newest is handed out first. Network failures are messages in a list of
 * limited length that is read from its oldest end. The static variants find the game instance
 * through a world context and do nothing, or return null, without a world.
 */
#include "KRGameInstance.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "UI/KRErrorMessage.h"

namespace
{
	/** Null without a world; every world of the game has a game instance of this class. */
	UKRGameInstance* FindGameInstance( const UObject* WorldContext )
	{
		const UWorld* World = GEngine->GetWorldFromContextObject( WorldContext, EGetWorldErrorMode::LogAndReturnNull );
		return World ? CastChecked<UKRGameInstance>( World->GetGameInstance() ) : nullptr;
	}
}

void UKRGameInstance::PushError( TSubclassOf<UKRErrorMessage> errorMessage )
{
	UClass* ErrorClass = errorMessage;
	if( !IsValid( ErrorClass ) || !ErrorClass->IsChildOf( UKRErrorMessage::StaticClass() ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "PushError: Got a null error, ignoring" ) );
		return;
	}

	// The class default object stands for the error, so no instance is made and a class has one
	// entry at most. Pushing it again while it waits leaves its place unchanged.
	UKRErrorMessage* Error = ErrorClass->GetDefaultObject<UKRErrorMessage>();
	mErrorList.AddUnique( Error );

	// The error is listed before either branch runs, so a listener of the event can fetch it at
	// once. The other responses leave the current game, with the error still waiting in the list.
	if( Error->GetErrorResponse() == EErrorResponse::ER_NonIntrusivePopup )
	{
		mOnNewError.Broadcast();
	}
	else
	{
		UKRBlueprintFunctionLibrary::SendLocalPlayerToMainMenu( GetWorld() );
	}
}

// After A and then B were pushed, this returns B and removes it, and the next call returns A.
UKRErrorMessage* UKRGameInstance::GetNextError() { return mErrorList.Num() ? mErrorList.Pop().Get() : nullptr; }

UKRErrorMessage* UKRGameInstance::PeekNextError() const { return mErrorList.Num() ? mErrorList.Last().Get() : nullptr; }

void UKRGameInstance::PushError( UObject* worldContext, TSubclassOf<UKRErrorMessage> errorMessage )
{
	if( UKRGameInstance* GameInstance = FindGameInstance( worldContext ) )
	{
		GameInstance->PushError( errorMessage );
	}
}

UKRErrorMessage* UKRGameInstance::GetNextError( UObject* worldContext )
{
	UKRGameInstance* GameInstance = FindGameInstance( worldContext );
	return GameInstance ? GameInstance->GetNextError() : nullptr;
}

UKRErrorMessage* UKRGameInstance::PeekNextError( UObject* worldContext )
{
	const UKRGameInstance* GameInstance = FindGameInstance( worldContext );
	return GameInstance ? GameInstance->PeekNextError() : nullptr;
}

void UKRGameInstance::SendRecievedNetworkErrorOnDelegate( UWorld* World, UNetDriver* NetDriver, ENetworkFailure::Type FailureType, const FString& ErrorString )
{
	UE_LOG( LogGame, Error, TEXT( "Network Error Recived: Type: %s, MSG: %s" ), ENetworkFailure::ToString( FailureType ), *ErrorString );

	// A server has nobody who reads them.
	if( mNetworkErrorMessages.Num() == MaxNetworkErrors )
	{
		mNetworkErrorMessages.RemoveAt( 0 );
	}
	mNetworkErrorMessages.Add( { FailureType, ErrorString } );
	mOnNetworkErrorRecieved.Broadcast( FailureType, ErrorString );
}

bool UKRGameInstance::GetLatestNetworkError( FKRGameNetworkErrorMsg& msg )
{
	if( mNetworkErrorMessages.IsEmpty() )
	{
		return false;
	}
	// Index 0 is the message that has waited longest: after A and then B, this copies A and leaves
	// it in the list. PopLatestNetworkError removes that same entry.
	msg = mNetworkErrorMessages[ 0 ];
	return true;
}

bool UKRGameInstance::PopLatestNetworkError()
{
	if( mNetworkErrorMessages.IsEmpty() )
	{
		return false;
	}
	mNetworkErrorMessages.RemoveAt( 0 );
	// The result tells whether more messages are left, not whether one was removed: taking the
	// last one returns false.
	return !mNetworkErrorMessages.IsEmpty();
}
