/*
 * Resolves colours that may refer to a fixed table, gives the widget style types their names and
 * defaults, and builds the core style set. MakeCoreStyles fills the set, and FCoreStyle::Get hands
 * it out. Lookups go by name: an unknown colour yields a default-constructed FSlateColor, an
 * unknown widget style yields null.
 */
#include "Styling/SlateStyle.h"

#include "Styling/CoreStyle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SlateColor)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SlateTypes)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SlateWidgetStyle)

static FLinearColor GetColorOfTable(EStyleColor Id)
{
	switch (Id)
	{
	case EStyleColor::Foreground: return FLinearColor(0.53f, 0.53f, 0.53f);
	case EStyleColor::ForegroundInverted: return FLinearColor::Black;
	default: return FLinearColor::White;
	}
}

bool FSlateColor::operator==(const FSlateColor& Other) const
{
	// Only the representation in use is compared. A table colour never equals a specified one,
	// even if both resolve to black.
	return bUsesColorTable == Other.bUsesColorTable && (bUsesColorTable ? ColorTableId == Other.ColorTableId : SpecifiedColor == Other.SpecifiedColor);
}

FLinearColor FSlateColor::GetSpecifiedColor() const { return bUsesColorTable ? GetColorOfTable(ColorTableId) : SpecifiedColor; }

// ---------------------------------------------------------------------------------------------------------------------
// Types of style

#define IMPLEMENT_WIDGET_STYLE(StyleType) \
	const FName StyleType::TypeName(TEXT(#StyleType)); \
	const StyleType& StyleType::GetDefault() \
	{ \
		static const StyleType Default; \
		return Default; \
	}

// The macro turns its argument into text, so TypeName here is "FTextBlockStyle", with the prefix.
// The default instance is built on the first call of GetDefault.
IMPLEMENT_WIDGET_STYLE(FTextBlockStyle)
IMPLEMENT_WIDGET_STYLE(FButtonStyle)
IMPLEMENT_WIDGET_STYLE(FComboButtonStyle)
IMPLEMENT_WIDGET_STYLE(FComboBoxStyle)
IMPLEMENT_WIDGET_STYLE(FEditableTextBoxStyle)
IMPLEMENT_WIDGET_STYLE(FTableRowStyle)
IMPLEMENT_WIDGET_STYLE(FScrollBarStyle)

void FTextBlockStyle::UnlinkColors()
{
	ColorAndOpacity.Unlink();
	HighlightColor.Unlink();
}

void FButtonStyle::UnlinkColors() { NormalForeground.Unlink(); }

void FTableRowStyle::UnlinkColors()
{
	TextColor.Unlink();
	SelectedTextColor.Unlink();
}

// ---------------------------------------------------------------------------------------------------------------------
// Style sets

const FSlateColor FSlateStyleSet::GetSlateColor(const FName PropertyName) const { return Colors.FindRef(PropertyName); }

const FSlateWidgetStyle* FSlateStyleSet::GetWidgetStyleInternal(const FName DesiredTypeName, const FName StyleName) const
{
	const TSharedPtr<FSlateWidgetStyle>* const Style = WidgetStyles.Find(StyleName);
	// Both names must match: "Button" requested as an FTableRowStyle gives null. A stored pointer
	// is dereferenced unchecked, so entries must not be null.
	return Style && (*Style)->GetTypeName() == DesiredTypeName ? Style->Get() : nullptr;
}

static FSlateStyleSet MakeCoreStyles()
{
	FSlateStyleSet Styles;
	Styles.Set(TEXT("InvertedForeground"), FSlateColor(EStyleColor::ForegroundInverted));

	FButtonStyle Button;
	Button.SetNormalForeground(EStyleColor::Foreground);
	Styles.Set(TEXT("Button"), Button);

	FComboBoxStyle ComboBox;
	// Copies the button as it is now, so its foreground has to be set before this line.
	ComboBox.ComboButtonStyle.ButtonStyle = Button;
	Styles.Set(TEXT("ComboBox"), ComboBox);

	FTableRowStyle Row;
	Row.TextColor = EStyleColor::Foreground;
	Row.SelectedTextColor = EStyleColor::ForegroundInverted;
	Styles.Set(TEXT("TableView.Row"), Row);
	Styles.Set(TEXT("ComboBox.Row"), Row);
	Styles.Set(TEXT("ScrollBar"), FScrollBarStyle());
	return Styles;
}

const ISlateStyle& FCoreStyle::Get()
{
	// Built once, on the first call; the returned reference stays valid until static destruction.
	static const FSlateStyleSet Styles = MakeCoreStyles();
	return Styles;
}
