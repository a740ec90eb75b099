/*
 * Plays an emote on a character and offers the sound, montage and camera calls that an emote can
 * use while it plays. PlayEmote must run first, because it stores the character that these calls
 * act on; without one they do nothing. Name and icon are read from the class defaults, so they
 * need no instance.
 */
#include "Player/KREmote.h"

#include "AkAudioEvent.h"
#include "CameraAnimationSequence.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREmote )

FText UKREmote::GetEmoteName( TSubclassOf<UKREmote> inClass )
{
	if( !inClass )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "KREmote::GetEmoteName: class was nullptr." ) );
		return FText::GetEmpty();
	}
	return inClass.GetDefaultObject()->mEmoteName;
}

UTexture2D* UKREmote::GetEmoteIcon( TSubclassOf<UKREmote> inClass )
{
	if( !inClass )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "KREmote::GetEmoteIcon: class was nullptr." ) );
		return nullptr;
	}
	return inClass.GetDefaultObject()->mEmoteIcon;
}

void UKREmote::PlayEmote( AKRCharacterPlayer* character, int32 randomInteger )
{
	// Both fields are set before either event fires, so that the handlers can already use them.
	mPlayerCharacter = character;
	mRandomInteger = randomInteger;
	// A null character also takes the remote branch.
	if( character && character->IsFirstPerson() )
	{
		OnPlayEmoteLocally();
	}
	else
	{
		OnPlayEmoteRemote();
	}
}

void UKREmote::PlayEmoteSFX( UAkAudioEvent* event )
{
	if( mPlayerCharacter )
	{
		mPlayerCharacter->PlayEmoteSFX( event );
	}
}

// Returns the result of Montage_Play, or 0 if there is no character or its first person mesh has
// no anim instance. A caller that waits for this length must expect 0.
float UKREmote::PlayEmoteMontage_1P(
	UAnimMontage* MontageToPlay, float InPlayRate, EMontagePlayReturnType ReturnValueType, float InTimeToStartMontageAt, bool bStopAllMontages )
{
	UAnimInstance* const Animation = mPlayerCharacter ? mPlayerCharacter->GetMesh1P()->GetAnimInstance() : nullptr;
	return Animation ? Animation->Montage_Play( MontageToPlay, InPlayRate, ReturnValueType, InTimeToStartMontageAt, bStopAllMontages ) : 0.f;
}

float UKREmote::PlayEmoteMontage_3P(
	UAnimMontage* MontageToPlay, float InPlayRate, EMontagePlayReturnType ReturnValueType, float InTimeToStartMontageAt, bool bStopAllMontages )
{
	UAnimInstance* const Animation = mPlayerCharacter ? mPlayerCharacter->GetMesh3P()->GetAnimInstance() : nullptr;
	return Animation ? Animation->Montage_Play( MontageToPlay, InPlayRate, ReturnValueType, InTimeToStartMontageAt, bStopAllMontages ) : 0.f;
}

void UKREmote::PlayEmoteCameraAnim( UCameraAnimationSequence* AnimToPlay, float Scale, float Rate, float BlendInTime, float BlendOutTime, bool bLoop,
	bool bRandomStartTime, ECameraShakePlaySpace Space, FRotator CustomPlaySpace )
{
	// The camera belongs to the controller, so a character without one plays no camera animation.
	if( AKRPlayerController* const Controller = mPlayerCharacter ? mPlayerCharacter->GetKRPlayerController() : nullptr )
	{
		Controller->ClientPlayCameraAnimationSequence( AnimToPlay, Scale, Rate, BlendInTime, BlendOutTime, bLoop, bRandomStartTime, Space, CustomPlaySpace );
	}
}
