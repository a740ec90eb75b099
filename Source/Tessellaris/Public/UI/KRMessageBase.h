#pragma once

#include "Blueprint/UserWidget.h"
#include "Narrative/KRMessage.h"
#include "KRMessageBase.generated.h"

class UTexture2D;

/** A widget that shows a message. Content also describes such messages by the defaults of its classes. */
UCLASS()
class TESSELLARIS_API UKRMessageBase : public UUserWidget
{
	GENERATED_BODY()

public:
	/** Returns the default object of a message class, or null for no class. */
	UFUNCTION( BlueprintPure, Category = "Message" )
	static UKRMessageBase* GetMessageDefaultObject( TSubclassOf<UKRMessageBase> inClass );

	UFUNCTION( BlueprintPure, Category = "Message" )
	virtual int32 GetMessagePriority() const { return 0; }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	FText mTitle;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	FText mPreviewText;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	bool mIsPopup = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	TSubclassOf<UKRMessageSender> mSenderClass;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	EMessageType mType = EMessageType::MT_PIMARY;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Message" )
	TArray<TObjectPtr<UTexture2D>> mImages;
};
