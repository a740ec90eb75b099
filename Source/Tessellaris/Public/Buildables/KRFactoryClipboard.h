#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "KRFactoryClipboard.generated.h"

/** The copied settings of one object. Every kind of object has a subclass for its own values. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRFactoryClipboardSettings : public UObject
{
	GENERATED_BODY()
};

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRFactoryClipboardInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by objects whose settings a player can copy and paste. */
class TESSELLARIS_API IKRFactoryClipboardInterface
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Factory Clipboard" )
	bool CanUseFactoryClipboard();

	/** Returns a new object that holds the current settings, or null. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Factory Clipboard" )
	UKRFactoryClipboardSettings* CopySettings();

	/** Returns the class under which the clipboard files the settings, so that related classes can share them; null for the object's own class. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Factory Clipboard" )
	TSubclassOf<UObject> GetClipboardMappingClass();

	/** Returns the class of the object that CopySettings creates, or null. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Factory Clipboard" )
	TSubclassOf<UKRFactoryClipboardSettings> GetClipboardSettingsClass();

	/** Applies copied settings. Returns false if they do not fit this object. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Factory Clipboard" )
	bool PasteSettings( UKRFactoryClipboardSettings* settings );
};
