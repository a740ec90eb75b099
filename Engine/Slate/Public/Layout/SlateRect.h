#pragma once

/** A rectangle in pixels of the window. */
class FSlateRect
{
public:
	float Left = -1.f;
	float Top = -1.f;
	float Right = -1.f;
	float Bottom = -1.f;
};
