#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "UObject/SoftObjectPtr.h"
#include "KRTapeData.generated.h"

class UAkAudioEvent;
class UTexture2D;

DECLARE_DYNAMIC_DELEGATE_OneParam( FOnTapeTextureLoaded, UTexture2D*, Texture );

/** One song on a tape. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSongData
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Song" )
	TObjectPtr<UAkAudioEvent> Song;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Song" )
	FName ArtistName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Song" )
	FName SongName;
};

/**
 * Describes a tape for the portable music player. Like items, tapes are told apart by class.
 *
 * The functions that load a texture call their delegate exactly once: at once when there is nothing to load, otherwise in a later frame.
 * It gets null when there is no such texture. Game thread only.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRTapeData : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the sound of each playlist entry, with null for an entry that has none. */
	UFUNCTION( BlueprintPure, Category = "Tape" )
	static TArray<UAkAudioEvent*> GetSongs( TSubclassOf<UKRTapeData> inClass );
	UFUNCTION( BlueprintPure, Category = "Tape" )
	static TArray<FSongData> GetPlaylist( TSubclassOf<UKRTapeData> inClass );

	UFUNCTION( BlueprintCallable, Category = "Tape" )
	static void LoadSmallIcon( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded );
	UFUNCTION( BlueprintCallable, Category = "Tape" )
	static void LoadBigIcon( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded );
	UFUNCTION( BlueprintCallable, Category = "Tape" )
	static void LoadTapeTexture( TSubclassOf<UKRTapeData> tapeClass, FOnTapeTextureLoaded OnTextureLoaded );
	static void LoadTapeTexture2DAsync( TSoftObjectPtr<UTexture2D> texture, FOnTapeTextureLoaded OnTextureLoaded );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	FText mTitle;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	FText mDescription;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	TSoftObjectPtr<UTexture2D> mSmallIcon;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	TSoftObjectPtr<UTexture2D> mBigIcon;

	/** The look of the tape itself, as the music player shows it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	TSoftObjectPtr<UTexture2D> mTapeTexture;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Tape" )
	TArray<FSongData> mPlaylist;
};
