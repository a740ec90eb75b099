#pragma once

#include "Layout/Margin.h"
#include "Types/SlateEnums.h"
#include "Widgets/SNullWidget.h"

/** The place of one widget inside another one. An empty slot holds the null widget. */
class SLATE_API FSlotBase : private FNoncopyable
{
public:
	/** A slot without an owner only keeps its widget. */
	explicit FSlotBase(SWidget* InOwner = nullptr)
		: Owner(InOwner)
	{}
	virtual ~FSlotBase() = default;

	const TSharedRef<SWidget>& GetWidget() const { return Widget; }
	/** Puts a widget into the slot, and takes the old one out. */
	void AttachWidget(const TSharedRef<SWidget>& InWidget);
	/** Empties the slot. Returns null if it was empty. */
	const TSharedPtr<SWidget> DetachWidget();
	FSlotBase& operator[](const TSharedRef<SWidget>& InChildWidget)
	{
		AttachWidget(InChildWidget);
		return *this;
	}

private:
	SWidget* const Owner;
	TSharedRef<SWidget> Widget = SNullWidget::NullWidget;
};

/** The layout of a widget in its slot. Nothing is laid out, so it is only kept. */
struct FSlotLayout
{
	FMargin SlotPadding;
	EHorizontalAlignment HorizontalAlignment = HAlign_Fill;
	EVerticalAlignment VerticalAlignment = VAlign_Fill;
};

/** Lets a type with a slot layout set it in one expression: Slot().Padding(2.f).HAlign(HAlign_Left) */
template<typename DerivedType, typename LayoutType = FSlotLayout> struct TSlotLayoutSetters : public LayoutType
{
	DerivedType& Padding(const FMargin& InPadding) { return Set(this->SlotPadding, InPadding); }
	DerivedType& Padding(float Horizontal, float Vertical) { return Padding(FMargin(Horizontal, Vertical)); }
	DerivedType& Padding(float Left, float Top, float Right, float Bottom) { return Padding(FMargin(Left, Top, Right, Bottom)); }
	DerivedType& HAlign(EHorizontalAlignment InAlignment) { return Set(this->HorizontalAlignment, InAlignment); }
	DerivedType& VAlign(EVerticalAlignment InAlignment) { return Set(this->VerticalAlignment, InAlignment); }

protected:
	template<typename ValueType> DerivedType& Set(ValueType& Member, const std::type_identity_t<ValueType>& Value)
	{
		Member = Value;
		return static_cast<DerivedType&>(*this);
	}
};
