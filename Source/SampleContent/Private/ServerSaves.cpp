#include "ServerSaves.h"

#include "Server/KRAdminInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ServerSaves )

void UServerSaves::Request( AKRAdminInterface& adminInterface )
{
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

void UServerSaves::SaveWorld( AKRAdminInterface& adminInterface, const FString& saveName )
{
	mSaveError.Reset();
	FOnAdminSaveGameComplete Saved;
	Saved.BindDynamic( this, &UServerSaves::OnSaved );
	adminInterface.SaveGame( false, saveName, Saved );
}

void UServerSaves::OnSaved( bool success, const FText& errorMessage ) { mSaveError = success ? FText::GetEmpty() : errorMessage; }
