#pragma once

#include "Animation/AnimNotifies/AnimNotify.h"
#include "UObject/SoftObjectPtr.h"
#include "KRAnimNotify_CreatureSound.generated.h"

class AKRCreature;
class UAkAudioEvent;

/** The sound of one kind of creature. */
USTRUCT( BlueprintType )
struct FCreatureSound
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Sound" )
	TSoftClassPtr<AKRCreature> CreatureClass;

	/** Whether the sound is also that of the subclasses. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	bool OrChildOf = false;

	UPROPERTY( EditAnywhere, Category = "Sound" )
	TObjectPtr<UAkAudioEvent> AudioEvent;
};

/** Plays a sound that depends on the kind of creature, so that several kinds can share an animation. */
UCLASS()
class TESSELLARIS_API UKRAnimNotify_CreatureSound : public UAnimNotify
{
	GENERATED_BODY()

public:
	void Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference ) override;
	FString GetNotifyName_Implementation() const override { return TEXT( "Post Creature AkEvent" ); }

protected:
	/** The first entry that matches the creature is played. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	TArray<FCreatureSound> mCreatureSounds;

	/** Whether the sound moves along with the bone. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	bool bFollowBone = false;

	/** The bone or socket at which the sound plays. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	FName mBoneName;

private:
	/** Posts the sound of the mesh's creature, if it has one and is near enough to the local player. */
	void PostSound( USkeletalMeshComponent* meshComp ) const;
	UAkAudioEvent* FindSoundFor( const AKRCreature& creature ) const;
};
