import { Component } from '@angular/core';

/** Pulses while the reader reads. */
@Component({
  selector: 'reading-dot',
  template: '',
  styles: `
    :host {
      position: relative;
      display: block;
      width: 14px;
      height: 14px;
      margin: 8px 16px;
      border-radius: 50%;
      background: #37b24d;
    }
    :host::after {
      position: absolute;
      inset: 0;
      border: 3px solid #ffd43b;
      border-radius: 50%;
      content: '';
      animation: pulse 1.5s ease-out infinite;
    }
    @keyframes pulse {
      to {
        opacity: 0;
        transform: scale(2.5);
      }
    }
    @media (prefers-reduced-motion: reduce) {
      :host::after {
        animation: none;
      }
    }
  `,
})
export class ReadingDotComponent {}
