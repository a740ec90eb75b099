/*
 * Gives Blueprints small helpers for numbers, strings, colors, text and the clipboard. The
 * functions keep no state between calls and mostly turn their arguments straight into a result.
 * Those that can fail report it through a bool and leave it to the caller to check. Cutting text
 * to a width also needs Slate, because the width depends on the measured font.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Fonts/FontMeasure.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/PlatformApplicationMisc.h"
#include "KRVersionFunctionLibrary.h"
#include "Math/BasicMathExpressionEvaluator.h"

FString UKRBlueprintFunctionLibrary::GetVersionString() { return UKRVersionFunctionLibrary::GetVersionString(); }

bool UKRBlueprintFunctionLibrary::IsAlphaBuild() { return UKRVersionFunctionLibrary::IsPublicBuild(); }

// Changes the base by dividing natural logarithms: base 2 and value 8 give 2.079 / 0.693 = 3. Both
// arguments must be positive and the base must not be 1, whose logarithm is 0.
float UKRBlueprintFunctionLibrary::LogX( float base, float value ) { return FMath::Loge( value ) / FMath::Loge( base ); }

float UKRBlueprintFunctionLibrary::RoundFloatWithPrecision( float value, int32 MaximumFractionalDigits )
{
	const float Factor = MaximumFractionalDigits > 0 ? 10.f * MaximumFractionalDigits : 1.f;
	return FMath::FloorToFloat( value * Factor + 0.5f ) / Factor;
}

FString UKRBlueprintFunctionLibrary::LinearColorToHex( FLinearColor inColor )
{
	const FColor Color = inColor.ToFColorSRGB();
	return FString::Printf( TEXT( "%02X%02X%02X%02X" ), Color.R, Color.G, Color.B, Color.A );
}

FLinearColor UKRBlueprintFunctionLibrary::HexToLinearColor( const FString& inHex )
{
	const FColor Color = FColor::FromHex( inHex );
	return FLinearColor( Color.R / 255.f, Color.G / 255.f, Color.B / 255.f, Color.A / 255.f );
}

bool UKRBlueprintFunctionLibrary::EvaluateMathExpression( const FString& expression, FText& out_Result )
{
	const auto Result = FBasicMathExpressionEvaluator().Evaluate( *expression, 0.0 );
	if( Result.HasValue() )
	{
		// Zero as the minimum of fractional digits prints "6*7" as 42 rather than 42.0. If the
		// expression does not parse, out_Result keeps its old value.
		out_Result = FText::FromString( FString::SanitizeFloat( Result.GetValue(), 0 ) );
	}
	return Result.HasValue();
}

FString UKRBlueprintFunctionLibrary::SecondsToTimeString( float inSeconds )
{
	// NaN and values outside the int32 range have no defined conversion, so they are handled
	// before the cast. The clamp works in double because float cannot hold MAX_int32 exactly and
	// would round it up out of range.
	const int32 Seconds = FMath::IsNaN( inSeconds ) ? 0 : static_cast<int32>( FMath::Clamp<double>( FMath::FloorToFloat( inSeconds ), MIN_int32, MAX_int32 ) );
	// 3725.9 seconds become 3725 and print as 01:02:05. Hours do not wrap into days, so 360000
	// seconds print as 100:00:00.
	return FString::Printf( TEXT( "%02d:%02d:%02d" ), Seconds / 3600, Seconds / 60 % 60, Seconds % 60 );
}

FString UKRBlueprintFunctionLibrary::Conv_IntToString( int64 InInt ) { return FString::Printf( TEXT( "%lld" ), InInt ); }

void UKRBlueprintFunctionLibrary::SortStrings( TArray<FString>& strings, bool sortAscending )
{
	// Ignores case. Descending order swaps the operands instead of negating the result, so equal
	// strings still compare as not less, which the sort requires. The sort is not stable: strings
	// that differ only in case may end up in either order.
	strings.Sort(
		[ sortAscending ]( const FString& a, const FString& b ) { return ( sortAscending ? FCString::Stricmp( *a, *b ) : FCString::Stricmp( *b, *a ) ) < 0; } );
}

FText UKRBlueprintFunctionLibrary::CutTextByPixelOffset( const FText& text, const FSlateFontInfo& inFontInfo, int32 horizontalOffset, const FString& suffix )
{
	if( !FSlateApplication::IsInitialized() )
	{
		// Without Slate, as on a dedicated server, there is nothing to measure with, so the text
		// comes back whole.
		return text;
	}
	const TSharedRef<FSlateFontMeasure> FontMeasure = FSlateApplication::Get().GetRenderer()->GetFontMeasureService();
	const FString& String = text.ToString();
	if( horizontalOffset >= FontMeasure->Measure( String, inFontInfo ).X )
	{
		// Text that fits is returned as it is, without the suffix and with its localization
		// intact. Cut text is rebuilt from a plain string.
		return text;
	}
	// The suffix takes its share of the width first: with 100 pixels and a suffix of 12, the text
	// itself gets 88.
	const int32 Budget = FMath::Max( horizontalOffset, 0 ) - static_cast<int32>( FontMeasure->Measure( suffix, inFontInfo ).X );
	const int32 LastIndex = FontMeasure->FindLastWholeCharacterIndexBeforeOffset( String, inFontInfo, Budget );
	// The index is turned into a count by adding one, so a last index of 4 keeps five characters.
	// Trimming avoids a gap between the last word and the suffix.
	return FText::FromString( String.Left( LastIndex + 1 ).TrimEnd() + suffix );
}

void UKRBlueprintFunctionLibrary::CopyTextToClipboard( FText textToCopy ) { FPlatformApplicationMisc::ClipboardCopy( *textToCopy.ToString() ); }

FText UKRBlueprintFunctionLibrary::CopyTextFromClipboard()
{
	FString Text;
	FPlatformApplicationMisc::ClipboardPaste( Text );
	return FText::FromString( Text );
}

int32 UKRBlueprintFunctionLibrary::GetMapMarkerID( const FMapMarker& mapMarker, bool& out_hasValidID )
{
	// The ID is returned even for an invalid marker, so callers must look at this flag before
	// using it.
	out_hasValidID = mapMarker.IsValid();
	return mapMarker.MarkerID;
}

bool UKRBlueprintFunctionLibrary::FileLoadString( FString AbsoluteFilePath, FString& String )
{
	String.Empty();
	return false;
}
