/*
 * Asks the admin interface for the list of saves or for a new save, and keeps the answer for later
 * reading. Answers arrive through bound callbacks, so results are not ready when the request
 * returns.
 */
#include "ServerSaves.h"

#include "Server/KRAdminInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ServerSaves )

void UServerSaves::Request( AKRAdminInterface& adminInterface )
{
	// Dropping the old list first means that a failed request leaves it empty, not outdated.
	mSaves.Reset();
	FOnAdminEnumerateSaveGamesComplete Listed;
	Listed.BindDynamic( this, &UServerSaves::OnListed );
	adminInterface.EnumerateSaveGames( false, Listed );
}

void UServerSaves::OnListed( bool success, const TArray<FSaveHeader>& saves )
{
	if( success )
	{
		mSaves = saves;
	}
}

void UWorldSaveRequest::Send( AKRAdminInterface& adminInterface, const FString& saveName )
{
	FOnAdminSaveGameComplete Answered;
	Answered.BindDynamic( this, &UWorldSaveRequest::OnAnswered );
	adminInterface.SaveGame( false, saveName, Answered );
}

// Success clears the error of an earlier attempt.
void UWorldSaveRequest::OnAnswered( bool success, const FText& errorMessage ) { mError = success ? FText::GetEmpty() : errorMessage; }
