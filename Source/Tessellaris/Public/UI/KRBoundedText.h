#pragma once

#include "CoreMinimal.h"

class UFont;

/** How a text is laid out. The scales turn pixels of the font into world units. */
struct FBoundedTextLayout
{
	enum class EAlignment : uint8
	{
		Start,
		Center,
		End,
	};

	EAlignment Horizontal = EAlignment::Start;
	EAlignment Vertical = EAlignment::Start;
	float XScale = 1.f;
	float YScale = 1.f;
	/** Added to each character, in pixels of the font. */
	float HorizontalSpacing = 0.f;
	float VerticalSpacing = 0.f;
};

/** The box at whose edges a text is cut. It is centred on the origin of the text's parent. */
struct FBoundedTextBox
{
	/** Returns whether the text is cut at all. */
	bool IsSet() const { return HalfExtent.X > 0.0001 || HalfExtent.Y > 0.0001 || HalfExtent.Z > 0.0001; }

	FVector HalfExtent = FVector::ZeroVector;
	/** The place of the text relative to its parent. */
	float TextOffsetY = 0.f;
	float TextOffsetZ = 0.f;
};

/** The picture of one character: its area in world units, with Y downwards, and its area on a texture of the font, from 0 to 1. */
struct FBoundedTextGlyph
{
	FVector2f Min = FVector2f::ZeroVector;
	FVector2f Max = FVector2f::ZeroVector;
	FVector2f TextureMin = FVector2f::ZeroVector;
	FVector2f TextureSize = FVector2f::ZeroVector;
	int32 TextureIndex = 0;
};

/**
 * Lays a text out, line by line. A line ends at a line feed or at "<br>".
 *
 * Characters without a picture are left out. The result is empty for a font that draws its characters only when they are needed.
 */
TESSELLARIS_API TArray<FBoundedTextGlyph> LayOutBoundedText( const FString& text, const UFont* font, const FBoundedTextLayout& layout );

/** Cuts a glyph at the edges of the box, and its texture area in proportion. A glyph outside the box ends up without a width or height. */
TESSELLARIS_API void ClipBoundedTextGlyph( FBoundedTextGlyph& glyph, const FBoundedTextBox& box );
