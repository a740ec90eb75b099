#pragma once

#include "Animation/AnimNotifies/AnimNotify.h"
#include "KRAnimNotify_AutoAkEvent.generated.h"

class UAkAudioEvent;
class UAkComponent;
class UAkRtpc;

/** Plays a sound at a bone or socket of the mesh, where a listener can hear it. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_AutoAkEvent : public UAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;
	FString GetNotifyName_Implementation() const override { return TEXT( "Post AkEvent" ); }

	/** The bone or socket; none for the place of the mesh. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	FName SocketName;

	UPROPERTY( EditAnywhere, Category = "Sound" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	/** Whether the sound moves along with the mesh. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	bool bFollow = true;

protected:
	/** Called right after the event was posted. */
	virtual void PostNotify( USkeletalMeshComponent* meshComp, UAkComponent* akComponent ) {}
	/** Called right before the event is posted. */
	virtual void OnBeforePostEvent( USkeletalMeshComponent* meshComp, UAkComponent* akComponent ) {}

private:
	/** Posts the event, if there is one and a listener can hear it. */
	void PostSound( USkeletalMeshComponent* meshComp );
	/** Returns the sound component at the socket, or a new one at the location that does not follow. */
	UAkComponent* GetComponentToPostOn( USkeletalMeshComponent& meshComp, const FVector& location ) const;
};

/** Names a parameter of the sound, which subclasses set. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAnimNotify_AkEventSetRTPC : public UKRAnimNotify_AutoAkEvent
{
	GENERATED_BODY()

public:
	FString GetNotifyName_Implementation() const override { return TEXT( "Post AkEvent Set RTPC" ); }

protected:
	UPROPERTY( EditAnywhere, Category = "Sound" )
	TObjectPtr<UAkRtpc> mRTPCValue;

	/** The name of the parameter. It counts only without mRTPCValue. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	FString mRTPC;

	UPROPERTY( EditAnywhere, Category = "Sound" )
	int32 mInterpolationTimeMs = 0;
};

/** Sets the parameter to 0 for a machine that is underclocked, to 1 for one at its normal potential, and to 2 for one that is overclocked. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_AkEventCurrentPotential : public UKRAnimNotify_AkEventSetRTPC
{
	GENERATED_BODY()

public:
	FString GetNotifyName_Implementation() const override { return TEXT( "Post AkEvent Current Potential" ); }

protected:
	void OnBeforePostEvent( USkeletalMeshComponent* meshComp, UAkComponent* akComponent ) override;
};
