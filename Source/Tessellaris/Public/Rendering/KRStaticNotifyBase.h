#pragma once

#include "Rendering/KRNotifyBase.h"
#include "KRStaticNotifyBase.generated.h"

class UAkAudioEvent;
class UNiagaraSystem;
class UParticleSystem;

/** An effect that starts at one place of the mesh and runs out by itself. */
UCLASS( EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRStaticNotifyBase : public UKRNotifyBase
{
	GENERATED_BODY()

public:
	/** Where the effect is, relative to the mesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	FTransform LocalTransform;

protected:
	FTransform GetWorldTransform( const UKRVertexAnimatedMeshComponent& component ) const;
};

/** Shows a particle effect. Each firing starts another one. */
UCLASS( EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRStaticVFXNotify : public UKRStaticNotifyBase
{
	GENERATED_BODY()

public:
	void Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const override;

	/** This effect follows the mesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	TObjectPtr<UParticleSystem> PSSystem;

	/** This effect stays where it started. It is shown only without PSSystem. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	TObjectPtr<UNiagaraSystem> NPSSystem;
};

/** Plays a sound if a listener can hear it. All static sounds of a mesh share the sound component at the mesh's origin. */
UCLASS( EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRStaticSFXNotify : public UKRStaticNotifyBase
{
	GENERATED_BODY()

public:
	void Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	TObjectPtr<UAkAudioEvent> AKEvent;

	/** The parameter of the sound that receives the speed of the animation in percent, at least 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	FString RTPCName = TEXT( "RTPC_Factory_OverclockRate" );
};
