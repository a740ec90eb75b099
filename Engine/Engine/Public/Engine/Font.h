#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Font.generated.h"

class UTexture2D;

UENUM()
enum class EFontCacheType : uint8
{
	/** The characters lie on textures that were made with the font. */
	Offline,
	/** The characters are drawn when they are needed. */
	Runtime,
};

/** The picture of one character on a texture of its font, in pixels. */
USTRUCT(BlueprintType)
struct ENGINE_API FFontCharacter
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=FontCharacter)
	int32 StartU = 0;

	UPROPERTY(EditAnywhere, Category=FontCharacter)
	int32 StartV = 0;

	UPROPERTY(EditAnywhere, Category=FontCharacter)
	int32 USize = 0;

	UPROPERTY(EditAnywhere, Category=FontCharacter)
	int32 VSize = 0;

	UPROPERTY(EditAnywhere, Category=FontCharacter)
	uint8 TextureIndex = 0;

	/** The distance from the top of the line to the top of the picture. */
	UPROPERTY(EditAnywhere, Category=FontCharacter)
	int32 VerticalOffset = 0;
};

/** A font. A shell: it has the measures of its characters, but no pictures. */
UCLASS(BlueprintType)
class ENGINE_API UFont : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Font)
	EFontCacheType FontCacheType = EFontCacheType::Offline;

	UPROPERTY(EditAnywhere, Category=OfflineFont)
	TArray<FFontCharacter> Characters;

	UPROPERTY(EditAnywhere, Category=OfflineFont)
	TArray<TObjectPtr<UTexture2D>> Textures;

	/** Whether CharRemap gives the indices of the characters. Otherwise their codes are the indices. */
	UPROPERTY(EditAnywhere, Category=OfflineFont)
	int32 IsRemapped = 0;

	/** Pixels between two characters. */
	UPROPERTY(EditAnywhere, Category=OfflineFont)
	int32 Kerning = 0;

	TMap<uint16, uint16> CharRemap;

	/** Returns the index of a character. It may be out of range. */
	TCHAR RemapChar(TCHAR CharCode) const
	{
		const uint16* const Remapped = IsRemapped ? CharRemap.Find(uint16(CharCode)) : nullptr;
		return Remapped ? TCHAR(*Remapped) : IsRemapped ? TCHAR(127) : CharCode;
	}
	/** Returns the height of the highest character, in pixels. */
	float GetMaxCharHeight() const;
};
