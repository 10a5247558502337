#include "data/fonts/typeface.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace Kovra
{
namespace
{
struct LetterPlan
{
    char16_t mCode;
    f32 mAdvance;
    const char *mStrokes;
};

/// A letter with a mark above or below it.
struct AccentPlan
{
    char16_t mCode;
    char16_t mBase;
    char16_t mMark;
};
}

// Straight stems stand 68 from the side of their letter, round forms 44, and slanted ones 12 or so.

static constexpr LetterPlan kCapitals[] = {
    {u'A', 652, "W94 M58 0 W84 L326 700 W106 M594 0 W94 L326 700 W96 M148 222 L504 222"},
    {u'B',
     568,
     "M114 0 L114 700 M114 661 L252 661 C362 661 420 606 420 524 C420 430 352 378 242 378 L114 378 "
     "M114 378 L264 378 C394 378 472 308 472 206 C472 96 390 39 260 39 L114 39"},
    {u'C', 672, "E390 350 299 323 47 313"},
    {u'D', 712, "M114 0 L114 700 M114 661 L290 661 C492 661 616 540 616 350 C616 160 492 39 290 39 L114 39"},
    {u'E', 530, "M114 0 L114 700 M114 661 L464 661 M114 364 L430 364 M114 39 L480 39"},
    {u'F', 500, "M114 0 L114 700 M114 661 L458 661 M114 342 L418 342"},
    {u'G', 736, "E390 350 299 323 48 328 M628 140 L628 322 M448 322 L672 322"},
    {u'H', 702, "M114 0 L114 700 M588 0 L588 700 M114 362 L588 362"},
    {u'I', 228, "M114 0 L114 700"},
    {u'J', 332, "M218 700 L218 190 C218 90 160 38 40 36"},
    {u'K', 620, "M114 0 L114 700 M130 306 P L532 700 M256 418 L572 0"},
    {u'L', 480, "M114 0 L114 700 M114 39 L452 39"},
    {u'M', 832, "M114 0 L114 700 M718 0 L718 700 W104 M128 700 W80 L416 160 W104 M704 700 W80 L416 160"},
    {u'N', 714, "M114 0 L114 700 M600 0 L600 700 M126 700 L588 0"},
    {u'O', 780, "E390 350 299 323 0 360"},
    {u'P', 560, "M114 0 L114 700 M114 661 L278 661 C412 661 482 590 482 484 C482 378 408 304 274 304 L114 304"},
    {u'Q', 780, "E390 350 299 323 0 360 M446 168 P L640 -56"},
    {u'R',
     602,
     "M114 0 L114 700 M114 661 L278 661 C406 661 474 594 474 494 C474 394 400 328 274 328 L114 328 "
     "M296 332 L548 0"},
    {u'S',
     528,
     "M444 588 C402 641 344 671 274 671 C166 671 94 610 94 520 W112 C94 420 176 386 274 358 "
     "W100 C384 328 466 290 466 188 C466 92 384 29 268 29 C178 29 104 68 60 138"},
    {u'T', 572, "M26 661 L546 661 M286 0 L286 661"},
    {u'U', 692, "M112 700 L112 262 C112 112 200 29 346 29 C492 29 580 112 580 262 L580 700"},
    {u'V', 632, "W104 M54 700 W90 L316 0 W94 M578 700 W82 L316 0"},
    {u'W', 928, "W104 M52 700 W90 L258 0 W94 M464 700 W82 L258 0 W104 M464 700 W90 L670 0 W94 M876 700 W82 L670 0"},
    {u'X', 600, "W104 M70 700 L538 0 W92 M530 700 L62 0"},
    {u'Y', 592, "W104 M54 700 L296 316 W92 M538 700 L296 316 W100 M296 0 L296 340"},
    {u'Z', 570, "M60 661 L450 661 M112 39 L522 39 M452 700 L108 0"},
    {u'\u00C6',
     866,
     "W92 M52 0 W84 L372 700 W100 M446 0 L446 700 M372 661 L800 661 M446 364 L766 364 M446 39 L816 39 "
     "M160 210 L446 210"},
    {u'\u00D0',
     728,
     "M130 0 L130 700 M130 661 L306 661 C508 661 632 540 632 350 C632 160 508 39 306 39 L130 39 "
     "M22 364 L318 364"},
    {u'\u00D8', 780, "E390 350 299 323 0 360 W66 M148 -28 P L632 728 P"},
    {u'\u00DE', 560, "M114 0 L114 700 M114 552 L278 552 C412 552 482 481 482 375 C482 269 408 195 274 195 L114 195"},
    {u'\u0152',
     1006,
     "M590 661 L390 661 C196 661 91 538 91 350 C91 162 196 39 390 39 L590 39 "
     "M590 0 L590 700 M590 661 L940 661 M590 364 L906 364 M590 39 L956 39"},
};

static constexpr LetterPlan kSmallLetters[] = {
    {u'a',
     500,
     "M86 400 C126 448 182 475 246 475 C350 475 406 420 406 326 L406 0 "
     "W60 M406 288 W100 C200 282 78 226 78 130 C78 64 128 25 204 25 W60 C300 25 380 74 406 160"},
    {u'b',
     576,
     "M102 0 L102 740 W50 M102 360 W100 C138 440 200 475 280 475 C404 475 479 386 479 250 "
     "C479 114 404 25 280 25 W50 C200 25 138 60 102 140"},
    {u'c', 478, "E288 250 209 225 50 310"},
    {u'd',
     576,
     "M474 0 L474 740 W50 M474 360 W100 C438 440 376 475 296 475 C172 475 97 386 97 250 "
     "C97 114 172 25 296 25 W50 C376 25 438 60 474 140"},
    {u'e', 550, "M100 262 L480 262 E288 250 205 225 -7 312"},
    {u'f', 304, "M122 0 L122 580 C122 680 174 714 286 703 M28 463 L278 463"},
    {u'g',
     576,
     "M474 500 L474 -20 C474 -130 404 -180 286 -180 C212 -180 152 -166 98 -134 "
     "W50 M474 360 W100 C438 440 376 475 296 475 C172 475 97 386 97 250 "
     "C97 114 172 25 296 25 W50 C376 25 438 60 474 140"},
    {u'h', 552, "M102 0 L102 740 W50 M102 330 W100 C128 424 200 475 288 475 C400 475 450 404 450 296 L450 0"},
    {u'i', 204, "M102 0 L102 500 D102 654 55 55"},
    {u'j', 204, "M102 500 L102 -60 C102 -150 54 -182 -30 -172 D102 654 55 55"},
    {u'k', 494, "M102 0 L102 740 M122 196 P L428 500 M214 284 L452 0"},
    {u'l', 232, "M102 740 L102 130 C102 58 132 34 200 37"},
    {u'm',
     856,
     "M102 0 L102 500 W50 M102 330 W100 C128 424 190 475 270 475 C374 475 428 404 428 296 L428 0 "
     "W50 M428 330 W100 C454 424 520 475 600 475 C704 475 754 404 754 296 L754 0"},
    {u'n', 552, "M102 0 L102 500 W50 M102 330 W100 C128 424 200 475 288 475 C400 475 450 404 450 296 L450 0"},
    {u'o', 576, "E288 250 208 225 0 360"},
    {u'p',
     576,
     "M102 -200 L102 500 W50 M102 360 W100 C138 440 200 475 280 475 C404 475 479 386 479 250 "
     "C479 114 404 25 280 25 W50 C200 25 138 60 102 140"},
    {u'q',
     576,
     "M474 -200 L474 500 W50 M474 360 W100 C438 440 376 475 296 475 C172 475 97 386 97 250 "
     "C97 114 172 25 296 25 W50 C376 25 438 60 474 140"},
    {u'r', 350, "M102 0 L102 500 W50 M102 320 W100 C122 420 196 482 326 464"},
    {u's',
     436,
     "M358 408 C322 450 272 475 214 475 C132 475 80 434 80 372 W110 C80 302 142 282 214 260 "
     "W100 C300 236 366 208 366 132 C366 66 306 25 212 25 C140 25 84 52 46 102"},
    {u't', 320, "M128 628 L128 140 C128 62 168 28 282 39 M28 463 L284 463"},
    {u'u', 552, "M102 500 L102 204 C102 96 152 25 264 25 W50 C352 25 424 76 450 170 W100 M450 0 L450 500"},
    {u'v', 470, "W104 M46 500 W90 L235 0 W94 M424 500 W82 L235 0"},
    {u'w', 712, "W104 M46 500 W90 L201 0 W94 M356 500 W82 L201 0 W104 M356 500 W90 L511 0 W94 M666 500 W82 L511 0"},
    {u'x', 472, "W104 M56 500 L418 0 W92 M412 500 L50 0"},
    {u'y', 472, "W104 M46 500 W90 L242 12 W94 M426 500 L204 -90 C174 -168 134 -188 48 -177"},
    {u'z', 456, "M50 463 L350 463 M100 37 L418 37 M352 500 L94 0"},
    {u'\u00DF',
     580,
     "M102 0 L102 560 C102 680 170 716 262 716 C356 716 416 662 416 580 C416 500 370 470 320 430 "
     "C284 400 286 366 330 340 C420 288 486 250 486 164 C486 70 420 25 336 25 C290 25 250 36 216 60"},
    {u'\u00E6',
     848,
     "M86 400 C126 448 182 475 246 475 C350 475 406 420 406 326 L406 200 "
     "W60 M406 288 W100 C200 282 78 226 78 130 C78 64 128 25 204 25 C300 25 360 60 400 130 "
     "M400 262 L780 262 E588 250 205 225 -7 312"},
    {u'\u00F0', 576, "E288 236 208 211 0 360 M150 690 P C340 640 496 480 496 250 M196 540 P L420 668 P"},
    {u'\u00F8', 576, "E288 250 208 225 0 360 W62 M96 -30 P L480 530 P"},
    {u'\u00FE',
     576,
     "M102 -200 L102 740 W50 M102 360 W100 C138 440 200 475 280 475 C404 475 479 386 479 250 "
     "C479 114 404 25 280 25 W50 C200 25 138 60 102 140"},
    {u'\u0131', 204, "M102 0 L102 500"},
    {u'\u0153', 896, "E288 250 208 225 0 360 M450 262 L826 262 E634 250 205 225 -7 312"},
};

// All as wide as each other, so that numbers stand still while they count.
static constexpr LetterPlan kDigits[] = {
    {u'0',
     540,
     "M270 673 C386 673 450 552 450 350 C450 148 386 27 270 27 C154 27 90 148 90 350 "
     "C90 552 154 673 274 673"},
    {u'1', 540, "M300 0 L300 700 M292 652 P L148 566 P"},
    {u'2',
     540,
     "M82 536 C98 622 164 673 262 673 C372 673 438 612 438 516 C438 410 340 256 166 62 L110 0 M120 39 L476 39"},
    {u'3',
     540,
     "M92 608 C130 651 186 673 254 673 C360 673 426 620 426 532 C426 440 356 380 218 377 "
     "M218 377 C372 377 450 310 450 204 C450 96 372 27 244 27 C170 27 110 48 66 94"},
    {u'4', 540, "M374 0 L374 700 M360 700 L94 159 M110 198 L498 198"},
    {u'5',
     540,
     "M138 661 L444 661 M144 700 L124 368 M146 398 C176 418 216 428 260 428 C384 428 456 348 456 234 "
     "C456 108 370 27 240 27 C170 27 112 46 66 88"},
    {u'6', 540, "E276 218 181 191 0 360 M406 664 C248 640 95 480 95 218"},
    {u'7', 540, "M64 661 L424 661 M424 700 L192 0"},
    {u'8', 540, "E270 522 150 151 0 360 E270 206 182 179 0 360"},
    {u'9', 540, "E264 482 181 191 0 360 M134 36 C292 60 445 220 445 482"},
};

static constexpr LetterPlan kSigns[] = {
    {u' ', 250, ""},
    {u'!', 232, "W112 M116 700 W76 L116 206 D116 54 55 55"},
    {u'"', 330, "W100 M108 700 W70 L108 480 W100 M222 700 W70 L222 480"},
    {u'#', 620, "W84 M150 0 L250 700 M370 0 L470 700 M54 460 L586 460 M34 240 L566 240"},
    {u'$',
     540,
     "M446 574 C406 622 348 649 280 649 C172 649 102 592 102 510 W110 C102 418 182 386 280 360 "
     "W100 C386 332 466 296 466 204 C466 112 388 51 276 51 C186 51 114 88 70 152 W70 M274 -70 L274 770"},
    {u'%', 804, "W86 E194 528 122 145 0 360 E610 172 122 145 0 360 W80 M158 0 L646 700"},
    {u'&',
     700,
     "M640 0 L232 446 C180 504 160 534 160 576 C160 636 208 673 274 673 C342 673 388 636 388 576 "
     "C388 500 320 450 236 400 C128 336 76 280 76 192 C76 92 158 27 272 27 C424 27 540 140 566 330"},
    {u'\'', 212, "W100 M106 700 W70 L106 480"},
    {u'(', 316, "M262 770 C158 640 108 480 108 300 C108 120 158 -40 262 -170"},
    {u')', 316, "M54 770 C158 640 208 480 208 300 C208 120 158 -40 54 -170"},
    {u'*', 430, "W80 M215 706 L215 430 M334 637 P L96 499 P M96 637 P L334 499 P"},
    {u'+', 580, "M290 110 L290 570 M60 340 L520 340"},
    {u',', 220, "D112 54 55 55 W64 M148 44 W34 C152 -22 124 -78 72 -116"},
    {u'-', 330, "M46 262 L284 262"},
    {u'.', 220, "D110 54 55 55"},
    {u'/', 410, "M48 -90 L362 760"},
    {u':', 220, "D110 54 55 55 D110 416 55 55"},
    {u';', 220, "D112 54 55 55 W64 M148 44 W34 C152 -22 124 -78 72 -116 D110 416 55 55"},
    {u'<', 580, "M510 584 P L86 340 M86 340 L510 96 P D92 340 36 38"},
    {u'=', 580, "M60 440 L520 440 M60 240 L520 240"},
    {u'>', 580, "M70 584 P L494 340 M494 340 L70 96 P D488 340 36 38"},
    {u'?', 460, "M58 590 C96 644 150 673 222 673 C326 673 390 616 390 530 C390 404 212 392 212 206 D212 54 55 55"},
    {u'@',
     920,
     "W80 E446 290 178 186 0 360 M624 476 L624 200 C624 140 652 106 706 106 C790 106 838 190 838 316 "
     "C838 524 684 668 464 668 C234 668 82 510 82 276 C82 40 238 -110 476 -110 C570 -110 644 -92 712 -58"},
    {u'[', 316, "M118 -160 L118 760 M118 724 L272 724 M118 -124 L272 -124"},
    {u'\\', 410, "M48 760 L362 -90"},
    {u']', 316, "M198 -160 L198 760 M198 724 L44 724 M198 -124 L44 -124"},
    {u'^', 540, "W88 M84 410 L270 700 M456 410 L270 700"},
    {u'_', 500, "W84 M0 -92 L500 -92"},
    {u'{',
     350,
     "M296 724 C212 724 182 690 182 610 L182 430 C182 350 148 312 66 300 "
     "C148 288 182 250 182 170 L182 -10 C182 -90 212 -124 296 -124"},
    {u'|', 240, "W84 M120 -190 L120 790"},
    {u'}',
     350,
     "M54 724 C138 724 168 690 168 610 L168 430 C168 350 202 312 284 300 "
     "C202 288 168 250 168 170 L168 -10 C168 -90 138 -124 54 -124"},
    {u'~', 580, "M68 290 C104 370 160 408 222 392 C288 376 324 308 390 292 C444 280 488 312 516 388"},
    {u'\u00A0', 250, ""},
    {u'\u00A1', 232, "W112 M116 -200 W76 L116 294 D116 446 55 55"},
    {u'\u00A2', 500, "E288 250 209 225 50 310 W70 M288 -90 L288 590"},
    {u'\u00A3',
     560,
     "M60 39 L506 39 M66 330 L392 330 M446 596 C414 644 364 673 310 673 C226 673 172 612 172 512 "
     "L172 250 C172 150 142 82 78 48"},
    {u'\u00A5',
     592,
     "W104 M54 700 L296 350 W92 M538 700 L296 350 W100 M296 0 L296 370 M90 300 L502 300 M90 160 L502 160"},
    {u'\u00A7',
     480,
     "M384 610 C352 650 302 673 242 673 C160 673 108 630 108 570 C108 440 390 430 390 280 "
     "C390 214 338 176 268 176 M214 476 C140 470 92 430 92 368 C92 220 374 214 374 78 "
     "C374 16 322 -27 240 -27 C178 -27 124 -2 92 44"},
    {u'\u00A9', 780, "W64 E390 350 318 334 0 360 W80 E390 350 144 152 48 312"},
    {u'\u00AB', 450, "M226 430 P L70 250 M70 250 L226 70 P M394 430 P L238 250 M238 250 L394 70 P"},
    {u'\u00AE',
     560,
     "W54 E280 484 216 222 0 360 W66 M212 370 L212 598 M212 578 L286 578 C384 578 384 478 286 478 L212 478 "
     "M280 478 L354 370"},
    {u'\u00B0', 340, "W80 E170 572 102 102 0 360"},
    {u'\u00B1', 580, "M290 190 L290 590 M60 390 L520 390 M60 38 L520 38"},
    {u'\u00B5',
     560,
     "M102 -200 L102 500 M102 204 C102 96 152 25 264 25 W50 C352 25 424 76 450 170 W100 M450 0 L450 500"},
    {u'\u00B7', 220, "D110 290 55 55"},
    {u'\u00BB', 450, "M56 430 P L212 250 M212 250 L56 70 P M224 430 P L380 250 M380 250 L224 70 P"},
    {u'\u00BF',
     460,
     "M402 -90 C364 -144 310 -173 238 -173 C134 -173 70 -116 70 -30 C70 96 248 108 248 294 D248 446 55 55"},
    {u'\u00D7', 580, "M122 172 P L458 508 P M458 172 P L122 508 P"},
    {u'\u00F7', 580, "M60 340 L520 340 D290 528 55 55 D290 152 55 55"},
    {u'\u2013', 520, "M30 262 L490 262"},
    {u'\u2014', 900, "M30 262 L870 262"},
    {u'\u2018', 212, "D100 530 52 52 W62 M66 540 W34 C62 604 90 660 142 698"},
    {u'\u2019', 212, "D112 648 52 52 W62 M146 638 W34 C150 574 122 518 70 480"},
    {u'\u201A', 220, "D112 54 55 55 W64 M148 44 W34 C152 -22 124 -78 72 -116"},
    {u'\u201C',
     370,
     "D100 530 52 52 W62 M66 540 W34 C62 604 90 660 142 698 "
     "D258 530 52 52 W62 M224 540 W34 C220 604 248 660 300 698"},
    {u'\u201D',
     370,
     "D112 648 52 52 W62 M146 638 W34 C150 574 122 518 70 480 "
     "D270 648 52 52 W62 M304 638 W34 C308 574 280 518 228 480"},
    {u'\u201E',
     378,
     "D112 54 55 55 W64 M148 44 W34 C152 -22 124 -78 72 -116 "
     "D270 54 55 55 W64 M306 44 W34 C310 -22 282 -78 230 -116"},
    {u'\u2022', 340, "D170 270 108 108"},
    {u'\u2026', 720, "D120 54 55 55 D360 54 55 55 D600 54 55 55"},
    {u'\u202F', 120, ""},
    {u'\u2039', 282, "M226 430 P L70 250 M70 250 L226 70 P"},
    {u'\u203A', 282, "M56 430 P L212 250 M212 250 L56 70 P"},
    {u'\u20AC', 580, "E350 350 246 323 46 314 M26 424 L420 424 M26 282 L400 282"},
    {u'\u2122',
     700,
     "W64 M40 672 L290 672 M165 400 L165 672 M370 400 L370 700 M630 400 L630 700 "
     "M376 696 L500 470 M624 696 L500 470"},
};

// Marks stand above the middle of a small letter; capitals lift them. Their middle lies at x = 0.
static constexpr f32 kCapitalLift = 188;

static constexpr LetterPlan kMarks[] = {
    {u'\u00B4', 300, "W64 M-44 572 P W106 L46 716 P"},
    {u'`', 300, "W64 M44 572 P W106 L-46 716 P"},
    {u'\u02C6', 300, "W72 M-100 576 P W92 L2 700 M100 576 P W92 L-2 700"},
    {u'\u02C7', 300, "W72 M-100 710 P W92 L2 586 M100 710 P W92 L-2 586"},
    {u'\u00A8', 300, "D-94 654 52 52 D94 654 52 52"},
    {u'\u02DC', 300, "W84 M-130 598 C-104 668 -56 694 -6 668 C40 644 86 626 128 694"},
    {u'\u02DA', 300, "W66 E0 668 72 72 0 360"},
    {u'\u00AF', 300, "W84 M-120 640 L120 640"},
    {u'\u00B8', 300, "W70 M6 10 P L-10 -60 C70 -56 96 -92 84 -136 C72 -182 0 -196 -74 -170"},
};

static constexpr AccentPlan kAccents[] = {
    {u'\u00C0', u'A', u'`'},           {u'\u00C1', u'A', u'\u00B4'},      {u'\u00C2', u'A', u'\u02C6'},
    {u'\u00C3', u'A', u'\u02DC'},      {u'\u00C4', u'A', u'\u00A8'},      {u'\u00C5', u'A', u'\u02DA'},
    {u'\u00C7', u'C', u'\u00B8'},      {u'\u00C8', u'E', u'`'},           {u'\u00C9', u'E', u'\u00B4'},
    {u'\u00CA', u'E', u'\u02C6'},      {u'\u00CB', u'E', u'\u00A8'},      {u'\u00CC', u'I', u'`'},
    {u'\u00CD', u'I', u'\u00B4'},      {u'\u00CE', u'I', u'\u02C6'},      {u'\u00CF', u'I', u'\u00A8'},
    {u'\u00D1', u'N', u'\u02DC'},      {u'\u00D2', u'O', u'`'},           {u'\u00D3', u'O', u'\u00B4'},
    {u'\u00D4', u'O', u'\u02C6'},      {u'\u00D5', u'O', u'\u02DC'},      {u'\u00D6', u'O', u'\u00A8'},
    {u'\u00D9', u'U', u'`'},           {u'\u00DA', u'U', u'\u00B4'},      {u'\u00DB', u'U', u'\u02C6'},
    {u'\u00DC', u'U', u'\u00A8'},      {u'\u00DD', u'Y', u'\u00B4'},      {u'\u0178', u'Y', u'\u00A8'},
    {u'\u0160', u'S', u'\u02C7'},      {u'\u017D', u'Z', u'\u02C7'},      {u'\u00E0', u'a', u'`'},
    {u'\u00E1', u'a', u'\u00B4'},      {u'\u00E2', u'a', u'\u02C6'},      {u'\u00E3', u'a', u'\u02DC'},
    {u'\u00E4', u'a', u'\u00A8'},      {u'\u00E5', u'a', u'\u02DA'},      {u'\u00E7', u'c', u'\u00B8'},
    {u'\u00E8', u'e', u'`'},           {u'\u00E9', u'e', u'\u00B4'},      {u'\u00EA', u'e', u'\u02C6'},
    {u'\u00EB', u'e', u'\u00A8'},      {u'\u00EC', u'\u0131', u'`'},      {u'\u00ED', u'\u0131', u'\u00B4'},
    {u'\u00EE', u'\u0131', u'\u02C6'}, {u'\u00EF', u'\u0131', u'\u00A8'}, {u'\u00F1', u'n', u'\u02DC'},
    {u'\u00F2', u'o', u'`'},           {u'\u00F3', u'o', u'\u00B4'},      {u'\u00F4', u'o', u'\u02C6'},
    {u'\u00F5', u'o', u'\u02DC'},      {u'\u00F6', u'o', u'\u00A8'},      {u'\u00F9', u'u', u'`'},
    {u'\u00FA', u'u', u'\u00B4'},      {u'\u00FB', u'u', u'\u02C6'},      {u'\u00FC', u'u', u'\u00A8'},
    {u'\u00FD', u'y', u'\u00B4'},      {u'\u00FF', u'y', u'\u00A8'},      {u'\u0161', u's', u'\u02C7'},
    {u'\u017E', u'z', u'\u02C7'},
};

/// Small ones that stand high.
static constexpr struct
{
    char16_t mCode;
    char16_t mBase;
} kRaised[] = {{u'\u00AA', u'a'}, {u'\u00B2', u'2'}, {u'\u00B3', u'3'}, {u'\u00B9', u'1'}, {u'\u00BA', u'o'}};

static const LetterPlan *FindPlan(Span<const LetterPlan> plans, char16_t code)
{
    const LetterPlan *plan =
        std::find_if(plans.begin(), plans.end(), [code](const LetterPlan &entry) { return entry.mCode == code; });
    return plan == plans.end() ? nullptr : plan;
}

/// Returns the middle of an accent above or below the letter, in font units from its left side.
static f32 GetMarkPlace(const LetterPlan &base)
{
    switch (base.mCode)
    {
    case u'a':
        return 250;
    case u'c':
        return 290;
    case u'C':
        return 396;
    case u'E':
        return 284;
    default:
        return base.mAdvance / 2;
    }
}

std::vector<Letter> DrawTypeface()
{
    const Pen capitalPen = {95, 80, 0.07f};
    const Pen smallPen = {89, 76, 0.07f};
    std::vector<Letter> letters;
    const auto add = [&letters](const Pen &pen, Span<const LetterPlan> plans)
    {
        for (const LetterPlan &plan : plans)
        {
            letters.push_back({plan.mCode, plan.mAdvance, {}});
            DrawWithPen(letters.back().mDrawing, pen, plan.mStrokes);
        }
    };
    add(capitalPen, kCapitals);
    add(smallPen, kSmallLetters);
    add(capitalPen, kDigits);
    add(smallPen, kSigns);
    for (const LetterPlan &mark : kMarks)
    {
        letters.push_back({mark.mCode, mark.mAdvance, {}});
        DrawWithPen(letters.back().mDrawing, smallPen, mark.mStrokes, mark.mAdvance / 2, 0);
    }
    for (const AccentPlan &plan : kAccents)
    {
        const LetterPlan *capital = FindPlan(kCapitals, plan.mBase);
        const LetterPlan &base = capital ? *capital : *FindPlan(kSmallLetters, plan.mBase);
        const f32 room = base.mAdvance < 240 ? 22 : 0; // an i is narrower than most marks
        letters.push_back({plan.mCode, base.mAdvance + 2 * room, {}});
        PenDrawing &drawing = letters.back().mDrawing;
        DrawWithPen(drawing, capital ? capitalPen : smallPen, base.mStrokes, room);
        const f32 lift = capital && plan.mMark != u'\u00B8' ? kCapitalLift : 0;
        DrawWithPen(drawing, smallPen, FindPlan(kMarks, plan.mMark)->mStrokes, GetMarkPlace(base) + room, lift);
    }
    for (const auto &plan : kRaised)
    {
        constexpr f32 kScale = 0.6f;
        const LetterPlan *digit = FindPlan(kDigits, plan.mBase);
        const LetterPlan &base = digit ? *digit : *FindPlan(kSmallLetters, plan.mBase);
        PenDrawing drawing;
        DrawWithPen(drawing, {124, 108, 0}, base.mStrokes);
        letters.push_back({plan.mCode, base.mAdvance * kScale + 20, {}});
        AddDrawing(letters.back().mDrawing, drawing, kScale, 10, kCapitalHeight - (digit ? 700 : 500) * kScale);
    }
    std::sort(letters.begin(), letters.end(), [](const Letter &a, const Letter &b) { return a.mCode < b.mCode; });
    return letters;
}

namespace
{
struct KerningRule
{
    const char16_t *mLeft;
    const char16_t *mRight;
    i16 mOffset;
};
}

// Letters stand for those with marks, too.
static constexpr KerningRule kKerning[] = {
    {u"A", u"TVWY\u2019", -66},
    {u"A", u"vwy", -33},
    {u"TVWY", u"A", -66},
    {u"L", u"TVWY\u2019", -66},
    {u"P", u"A.,", -66},
    {u"FTVWY", u".,", -66},
    {u"TY", u"aceoqsu", -66},
    {u"VW", u"aceoq", -33},
    {u"T", u"mnprvwxyz", -33},
    {u"Y", u"mnpruv", -33},
    {u"K", u"COQy", -33},
    {u"R", u"TVWY", -33},
    {u"rvwy", u".,", -66},
    {u"r", u"acdeoq", -33},
    {u"f", u".,", -33},
    {u"OD", u"TVY", -33},
    {u"TY", u"-\u2013", -66},
};

/// The letter below a mark.
static char16_t GetBaseLetter(char16_t code)
{
    for (const AccentPlan &plan : kAccents)
    {
        if (plan.mCode == code)
        {
            return plan.mBase;
        }
    }
    return code;
}

static bool Contains(const char16_t *letters, char16_t code)
{
    return std::char_traits<char16_t>::find(letters, std::char_traits<char16_t>::length(letters), code) != nullptr;
}

std::vector<KerningPair> GetKerningPairs(const std::vector<Letter> &letters)
{
    std::vector<KerningPair> pairs;
    for (const Letter &left : letters)
    {
        for (const Letter &right : letters)
        {
            const KerningRule *rule = std::find_if(kKerning,
                                                   std::end(kKerning),
                                                   [&](const KerningRule &entry) {
                                                       return Contains(entry.mLeft, GetBaseLetter(left.mCode)) &&
                                                              Contains(entry.mRight, GetBaseLetter(right.mCode));
                                                   });
            if (rule != std::end(kKerning))
            {
                pairs.push_back({left.mCode, right.mCode, rule->mOffset});
            }
        }
    }
    return pairs;
}
}
