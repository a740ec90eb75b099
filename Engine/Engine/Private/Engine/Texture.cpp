/*
 * Builds the names of the texture groups once, on first use, so that the index of a name is its
 * enum value.
 */
#include "Engine/Texture.h"

#include "UObject/Class.h"

const TArray<FString>& UTexture::GetTextureGroupNames()
{
	static const TArray<FString> Names = []
	{
		TArray<FString> Result;
		const UEnum* Enum = StaticEnum<TextureGroup>();
		for (int32 Index = 0; Index < TEXTUREGROUP_MAX; ++Index)
		{
			Result.Add(Enum->GetNameStringByValue(Index));
		}
		return Result;
	}();
	return Names;
}
