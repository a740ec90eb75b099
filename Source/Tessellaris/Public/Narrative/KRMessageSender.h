#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRMessageSender.generated.h"

class UAkAudioEvent;
class UMaterialInterface;

/** Somebody who sends messages. Each sender is a class, and the message widgets read its default object. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRMessageSender : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the default object of a sender class, or null for no class. */
	UFUNCTION( BlueprintPure, Category = "Sender" )
	static UKRMessageSender* GetSenderDefaultObject( TSubclassOf<UKRMessageSender> inClass );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Sender" )
	FText mSenderName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Sender" )
	TObjectPtr<UAkAudioEvent> mMessageJingle;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Sender" )
	TObjectPtr<UAkAudioEvent> mPresentationMusic;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Sender" )
	TObjectPtr<UMaterialInterface> mLogoMaterial;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Sender" )
	FName mImportTag;
};
