/*
 * Reads playlists and pictures of tapes from the defaults of the tape class. The three picture
 * loaders differ only in the field they pick and share LoadTapeTexture2DAsync, which reports
 * through the caller's delegate either at once or when the load has finished.
 */
#include "Resources/KRTapeData.h"

#include "AkAudioEvent.h"
#include "Engine/AssetManager.h"
#include "Engine/StreamableManager.h"
#include "Engine/Texture2D.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTapeData )

TArray<UAkAudioEvent*> UKRTapeData::GetSongs( TSubclassOf<UKRTapeData> inClass )
{
	TArray<UAkAudioEvent*> Songs;
	for( const FSongData& Entry : GetPlaylist( inClass ) )
	{
		// Each playlist entry gives one element in the same order, so an index is valid in both
		// lists.
		Songs.Add( Entry.Song );
	}
	return Songs;
}

TArray<FSongData> UKRTapeData::GetPlaylist( TSubclassOf<UKRTapeData> inClass ) { return inClass ? inClass.GetDefaultObject()->mPlaylist : TArray<FSongData>(); }

void UKRTapeData::LoadSmallIcon( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded )
{
	LoadTapeTexture2DAsync( tapeClass ? tapeClass.GetDefaultObject()->mSmallIcon : TSoftObjectPtr<UTexture2D>(), OnTextureLoaded );
}

void UKRTapeData::LoadBigIcon( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded )
{
	LoadTapeTexture2DAsync( tapeClass ? tapeClass.GetDefaultObject()->mBigIcon : TSoftObjectPtr<UTexture2D>(), OnTextureLoaded );
}

void UKRTapeData::LoadTapeTexture( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded )
{
	LoadTapeTexture2DAsync( tapeClass ? tapeClass.GetDefaultObject()->mTapeTexture : TSoftObjectPtr<UTexture2D>(), OnTextureLoaded );
}

void UKRTapeData::LoadTapeTexture2DAsync( TSoftObjectPtr<UTexture2D> texture, FOnTapeTextureLoaded OnTextureLoaded )
{
	UTexture2D* const InMemory = texture.Get();
	// A texture in memory, or no texture at all, is answered before this function returns, so
	// callers must be ready for the delegate beforehand. A null tape class takes this path and
	// delivers null.
	if( InMemory || texture.IsNull() )
	{
		OnTextureLoaded.ExecuteIfBound( InMemory );
		return;
	}

	// The request starts stalled, because its callback needs the handle.
	const TSharedPtr<FStreamableHandle> Handle = UAssetManager::GetStreamableManager().RequestAsyncLoad(
		TArray<FSoftObjectPath>{ texture.ToSoftObjectPath() }, FStreamableDelegate(), FStreamableManager::DefaultAsyncLoadPriority, false, true );
	// The delegate receives null if the load fails or the asset is not a 2D texture.
	Handle->BindCompleteDelegate( FStreamableDelegate::CreateLambda(
		[ Handle, OnTextureLoaded ]() { OnTextureLoaded.ExecuteIfBound( Cast<UTexture2D>( Handle->GetLoadedAsset() ) ); } ) );
	// Starting only after the delegate is bound means that completion cannot come before there is
	// something to call.
	Handle->StartStalledHandle();
}
