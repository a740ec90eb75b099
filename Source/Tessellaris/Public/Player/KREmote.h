#pragma once

#include "Animation/AnimInstance.h"
#include "Camera/CameraShakeBase.h"
#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KREmote.generated.h"

class AKRCharacterPlayer;
class UAkAudioEvent;
class UCameraAnimationSequence;
class UTexture2D;

/** A gesture that a player can play. Each emote is a content class, of which every machine creates one object for each performance. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKREmote : public UObject
{
	GENERATED_BODY()

public:
	/** These return an empty value for a null class. */
	UFUNCTION( BlueprintPure, Category = "Emote" )
	static FText GetEmoteName( TSubclassOf<UKREmote> inClass );
	UFUNCTION( BlueprintPure, Category = "Emote" )
	static UTexture2D* GetEmoteIcon( TSubclassOf<UKREmote> inClass );

	/** Starts the performance: the local variant if the character is seen in first person, and otherwise the remote one. */
	void PlayEmote( AKRCharacterPlayer* character, int32 randomInteger );

	UFUNCTION( BlueprintPure, Category = "Emote" )
	AKRCharacterPlayer* GetPlayerCharacter() const { return mPlayerCharacter; }
	/** Returns a number from 0 to 1000 that is the same on every machine, for choosing among variants. */
	UFUNCTION( BlueprintPure, Category = "Emote" )
	int32 GetRandomIntegerForEmote() const { return mRandomInteger; }

	UFUNCTION( BlueprintCallable, Category = "Emote" )
	void PlayEmoteSFX( UAkAudioEvent* event );
	/** These play a montage on the arms or on the body, and return what Montage_Play returns; 0 if the mesh is not animated. */
	UFUNCTION( BlueprintCallable, Category = "Emote" )
	float PlayEmoteMontage_1P( UAnimMontage* MontageToPlay, float InPlayRate = 1.f,
		EMontagePlayReturnType ReturnValueType = EMontagePlayReturnType::MontageLength, float InTimeToStartMontageAt = 0.f, bool bStopAllMontages = true );
	UFUNCTION( BlueprintCallable, Category = "Emote" )
	float PlayEmoteMontage_3P( UAnimMontage* MontageToPlay, float InPlayRate = 1.f,
		EMontagePlayReturnType ReturnValueType = EMontagePlayReturnType::MontageLength, float InTimeToStartMontageAt = 0.f, bool bStopAllMontages = true );
	/** Does nothing unless a player controls the character. */
	UFUNCTION( BlueprintCallable, Category = "Emote" )
	void PlayEmoteCameraAnim( UCameraAnimationSequence* AnimToPlay, float Scale, float Rate, float BlendInTime, float BlendOutTime, bool bLoop,
		bool bRandomStartTime, ECameraShakePlaySpace Space, FRotator CustomPlaySpace );

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Emote" )
	void OnPlayEmoteLocally();
	UFUNCTION( BlueprintImplementableEvent, Category = "Emote" )
	void OnPlayEmoteRemote();

	/** Shown in menus and on the hotbar. */
	UPROPERTY( EditDefaultsOnly, Category = "Emote" )
	FText mEmoteName;

	UPROPERTY( EditDefaultsOnly, Category = "Emote" )
	TObjectPtr<UTexture2D> mEmoteIcon;

private:
	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mPlayerCharacter;

	int32 mRandomInteger = 0;
};
