/*
 * Turns a text and a font with prebuilt character textures into flat glyph rectangles, and cuts
 * them to a box. LayOutBoundedText lays out each line from the origin, shifts it by its own width
 * for the horizontal alignment, and at the end shifts all lines by the total height for the
 * vertical one. ClipBoundedTextGlyph is a separate step on the finished positions. X grows to the
 * right and Y downwards.
 */
#include "UI/KRBoundedText.h"

#include "Engine/Font.h"
#include "Engine/Texture2D.h"

/** Returns the character's picture; null if it has none, or none of a size. */
static const FFontCharacter* FindFontCharacter( const UFont& font, TCHAR character )
{
	const int32 Index = font.RemapChar( character );
	const FFontCharacter* const Found = font.Characters.IsValidIndex( Index ) ? &font.Characters[ Index ] : nullptr;
	const UTexture2D* const Texture = Found && font.Textures.IsValidIndex( Found->TextureIndex ) ? font.Textures[ Found->TextureIndex ].Get() : nullptr;
	// LayOutTextLine relies on this: it uses the texture unchecked and divides by its size.
	return Texture && Texture->GetSizeX() > 0 && Texture->GetSizeY() > 0 ? Found : nullptr;
}

// For a size of 80, the start alignment gives 0, the center -40 and the end -80.
static float GetAlignmentOffset( FBoundedTextLayout::EAlignment alignment, float size )
{
	return alignment == FBoundedTextLayout::EAlignment::Center ? -size / 2.f : alignment == FBoundedTextLayout::EAlignment::End ? -size : 0.f;
}

/** Appends the glyphs of a line that starts at the origin, and returns its size. */
static FVector2f LayOutTextLine( const FString& line, const UFont& font, const FBoundedTextLayout& layout, TArray<FBoundedTextGlyph>& out_glyphs )
{
	const float CharacterIncrement = ( font.Kerning + layout.HorizontalSpacing ) * layout.XScale;
	FVector2f Size = FVector2f::ZeroVector;
	for( int32 Index = 0; Index < line.Len(); ++Index )
	{
		// A character without a picture adds no glyph and no width of its own.
		const FFontCharacter* const Character = FindFontCharacter( font, line[ Index ] );
		if( !Character )
		{
			continue;
		}
		const UTexture2D& Texture = *font.Textures[ Character->TextureIndex ];
		const FVector2f TextureSize( float( Texture.GetSizeX() ), float( Texture.GetSizeY() ) );

		FBoundedTextGlyph Glyph;
		Glyph.Min = FVector2f( Size.X, Character->VerticalOffset * layout.YScale );
		Glyph.Max = Glyph.Min + FVector2f( Character->USize * layout.XScale, Character->VSize * layout.YScale );
		Glyph.TextureMin = FVector2f( float( Character->StartU ), float( Character->StartV ) ) / TextureSize;
		Glyph.TextureSize = FVector2f( float( Character->USize ), float( Character->VSize ) ) / TextureSize;
		Glyph.TextureIndex = Character->TextureIndex;
		out_glyphs.Add( Glyph );

		Size.X = Glyph.Max.X;
		Size.Y = FMath::Max( Size.Y, ( Character->VSize + layout.VerticalSpacing ) * layout.YScale );
		// Spacing goes between characters, not after the last one or before whitespace. With an
		// increment of 4 and two glyphs 20 wide, the first covers 0 to 20, the second 24 to 44,
		// and the line is 44 wide.
		if( Index + 1 < line.Len() && !FChar::IsWhitespace( line[ Index + 1 ] ) )
		{
			Size.X += CharacterIncrement;
		}
	}
	return Size;
}

TArray<FBoundedTextGlyph> LayOutBoundedText( const FString& text, const UFont* font, const FBoundedTextLayout& layout )
{
	TArray<FBoundedTextGlyph> Glyphs;
	// A runtime font has no prebuilt character table to read from.
	if( !font || font->FontCacheType == EFontCacheType::Runtime || text.IsEmpty() )
	{
		return Glyphs;
	}
	TArray<FString> Lines;
	// The false keeps empty lines: "A<br><br>B" gives three lines, not two.
	text.Replace( TEXT( "<br>" ), TEXT( "\n" ), ESearchCase::CaseSensitive ).ParseIntoArray( Lines, TEXT( "\n" ), false );

	float Height = 0.f;
	for( const FString& Line : Lines )
	{
		const int32 FirstGlyph = Glyphs.Num();
		const FVector2f Size = LayOutTextLine( Line, *font, layout, Glyphs );
		const FVector2f Offset( GetAlignmentOffset( layout.Horizontal, Size.X ), Height );
		for( int32 Index = FirstGlyph; Index < Glyphs.Num(); ++Index )
		{
			Glyphs[ Index ].Min += Offset;
			Glyphs[ Index ].Max += Offset;
		}
		// A line without glyphs has no height, so the font's height keeps the blank line open.
		Height += Size.Y > 0.f ? Size.Y : font->GetMaxCharHeight();
	}
	const float VerticalOffset = GetAlignmentOffset( layout.Vertical, Height );
	for( FBoundedTextGlyph& Glyph : Glyphs )
	{
		Glyph.Min.Y += VerticalOffset;
		Glyph.Max.Y += VerticalOffset;
	}
	return Glyphs;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cutting

/** Cuts one axis of a glyph to the range from -limit to limit around the center, and the texture by the same share. */
static void ClipTextAxis( float& min, float& max, float& textureMin, float& textureSize, float center, float limit )
{
	const float OldMin = min;
	const float OldSize = max - min;
	min = FMath::Clamp( min, center - limit, center + limit );
	max = FMath::Clamp( max, center - limit, center + limit );
	if( OldSize != 0.f && min != max )
	{
		// Must come before the size is changed. A glyph from -8 to 2 in a range from -5 to 5 loses
		// 3 of its 10 units, so the texture starts 3/10 further in and keeps 7/10 of its size.
		textureMin += textureSize * ( min - OldMin ) / OldSize;
		textureSize *= ( max - min ) / OldSize;
	}
	else if( min == max )
	{
		// A glyph wholly outside collapses onto the edge of the range; it stays in the array, but
		// has no area.
		textureSize = 0.f;
	}
}

void ClipBoundedTextGlyph( FBoundedTextGlyph& glyph, const FBoundedTextBox& box )
{
	if( !box.IsSet() )
	{
		return;
	}
	// In the parent's space, the glyph's X goes against Y, and its Y against Z.
	ClipTextAxis( glyph.Min.X, glyph.Max.X, glyph.TextureMin.X, glyph.TextureSize.X, box.TextOffsetY, float( box.HalfExtent.Y ) );
	// The offset keeps its sign: with the box centered on the parent's origin and the text at Z
	// 10, the center lies 10 below the text, which is +10 on the glyph's downward Y.
	ClipTextAxis( glyph.Min.Y, glyph.Max.Y, glyph.TextureMin.Y, glyph.TextureSize.Y, box.TextOffsetZ, float( box.HalfExtent.Z ) );
}
